import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { deleteSyncRow } from '@main/database/sync/pending-sync'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { ADA, BEN } from '@test/fixtures/database'
import { filesHolding } from '@test/fixtures/files-holding'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test } from 'vitest'
import { startLocalSearch } from './start'

function setUp() {
  const { db, desktop, userDataDir } = setUpStoredData()
  const search = startLocalSearch()
  onTestFinished(() => search.stop?.())
  const add = addLocalRecording.bind(null, db, userDataDir)
  const find = async (query: unknown, limit?: number) => {
    const reply = await desktop.offline.queue.searchLocal(query as string, limit)
    if (!reply.ok) throw new Error(reply.code)
    return reply
  }
  return { db, desktop, add, find, queue: desktop.offline.queue, userDataDir }
}

test('words are found in titles and in what was said, with the moment at which it was said', async () => {
  const { add, find } = setUp()
  const lines = ['We begin.', 'The café  pays for the whole of the new greenhouse, and nobody else does.', 'Bye.']
  const segments = lines.map((text, index) => ({ text, start: index * 10, end: index * 10 + 5 }))
  add(ADA, { clientStagingId: 'talk', title: 'Budget', segments })
  add(
    ADA,
    { clientStagingId: 'flat', segments: [], originalText: 'Only the greenhouse.' },
    { source_filename: 'a.mp3' },
  )
  add(BEN, { clientStagingId: 'his', title: 'Greenhouse' })
  expect(await find('GREENHOUSE')).toMatchObject({
    total: 2,
    hits: [
      { clientStagingId: 'flat', title: 'a', excerpt: 'Only the greenhouse.', atSeconds: null },
      {
        clientStagingId: 'talk',
        atSeconds: 10,
        excerpt: '...the whole of the new greenhouse, and nobody else does. Bye.',
      },
    ],
  })
  expect(await find('budget cafe')).toMatchObject({ total: 1, hits: [{ clientStagingId: 'talk', atSeconds: 10 }] })
  expect(await find('budget')).toMatchObject({ hits: [{ excerpt: null, atSeconds: null }] })
  expect(await find('budget absent')).toMatchObject({ total: 0 })
  expect(await find('greenhouse', 1)).toMatchObject({ total: 2, hits: [{ clientStagingId: 'flat' }] })
  expect(await find(['greenhouse'])).toMatchObject({ total: 0 })
})

test('a renamed or deleted recording is found as it is now, and never by the next user', async () => {
  const { add, find, queue } = setUp()
  add(ADA, { clientStagingId: 'talk', title: 'Budget' })
  expect(await find('hello')).toMatchObject({ total: 1 })
  await queue.renameLocalRow(asStagingId('talk'), 'Money')
  expect(await find('money hello')).toMatchObject({ hits: [{ title: 'Money' }] })
  await queue.trashLocalRow(asStagingId('talk'))
  expect(await find('hello')).toMatchObject({ total: 0 })
  setCurrentUserId(BEN)
  expect(await find('money')).toMatchObject({ total: 0 })
  setCurrentUserId(null)
  await expect(find('money')).rejects.toThrow('NO_USER')
})

test('no file holds the words of a recording that was deleted for good', async () => {
  const { add, find, queue, userDataDir } = setUp()
  add(ADA, { clientStagingId: 'talk' })
  expect((await find('hello')).total).toBe(1)
  expect(filesHolding(userDataDir, 'Hello there')).not.toEqual([])
  await queue.deleteLocalRow(asStagingId('talk'))
  expect((await find('hello')).total).toBe(0)
  expect(filesHolding(userDataDir, 'Hello there')).toEqual([])
})

test('a recording is still found by its words once they are in the account, until it is in the trash there', async () => {
  const { db, desktop, add, find } = setUp()
  const { audioPath } = add(ADA, { clientStagingId: 'talk', title: 'As it was sent' })
  add(ADA, { clientStagingId: 'older' })
  upsertLocalAudioPath(db, ADA, 'copy', audioPath)
  await desktop.cache.setTranscripts([{ id: 'copy', fileName: 'Budget', createdAt: '2100-01-01T00:00:00.000Z' }])
  expect((await find('hello')).total).toBe(2)

  deleteSyncRow(db, 'row-talk')
  expect(await find('hello')).toMatchObject({
    total: 2,
    hits: [
      { clientStagingId: 'talk', transcriptId: 'copy', title: 'Budget', excerpt: 'Hello there.' },
      { transcriptId: null },
    ],
  })
  await desktop.cache.deleteTranscript('copy')
  expect(await find('hello')).toMatchObject({ total: 1, hits: [{ clientStagingId: 'older' }] })
})

test('a question finds what was said here and in the account, and nothing of the Trash or of somebody else', async () => {
  const { desktop, add, queue } = setUp()
  const ask = async (question: string, previousQuestion?: string) => {
    const reply = await desktop.offline.askAll.search({ question, previousQuestion })
    if (!reply.ok) throw new Error(reply.code)
    return reply
  }
  const say = (text: string) => ({ segments: [{ start: 95, end: 99, text, speaker: 'Speaker A' }] })
  add(ADA, {
    clientStagingId: 'promise',
    title: 'Call',
    speakerNames: { A: 'Ewa' },
    ...say('We promised the railing by May.'),
  })
  add(ADA, { clientStagingId: 'trashed', ...say('The railing was never promised.') })
  add(ADA, { clientStagingId: 'price', ...say('最后确定了价格。') })
  add(BEN, { clientStagingId: 'his', ...say('The railing is mine.') })
  await queue.trashLocalRow(asStagingId('trashed'))
  await desktop.cache.setTranscripts([{ id: 'cloud', fileName: 'Board', summaryMarkdown: 'The railing costs 2,000.' }])
  await desktop.cache.setTranscriptDetail('cloud', { id: 'cloud', fullText: 'Nothing else.' })

  const { passages, searched, matchedRecordings } = await ask('What did we promise about the railing?')
  expect(passages).toMatchObject([
    { recordingId: 'local:promise', origin: 'local', startMs: 95_000, text: 'Ewa: We promised the railing by May.' },
    { recordingId: 'cloud', origin: 'cloud-cache', kind: 'summary', startMs: null },
  ])
  expect({ searched, matchedRecordings }).toEqual({
    searched: { local: 2, cloudCached: 1, unreadable: 0 },
    matchedRecordings: 2,
  })
  expect((await ask('价格是多少')).passages).toMatchObject([{ recordingId: 'local:price' }])
  expect((await ask('Why?', 'And the railing?')).passages).toHaveLength(2)
  expect((await ask('Why?')).passages).toEqual([])

  setCurrentUserId(BEN)
  expect((await ask('railing')).passages).toMatchObject([{ recordingId: 'local:his' }])
})
