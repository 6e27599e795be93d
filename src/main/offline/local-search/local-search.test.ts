import { rmSync } from 'node:fs'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { deleteSyncRow } from '@main/database/sync/pending-sync'
import { setCurrentUserId } from '@main/session'
import { asStagingId } from '@shared/ids'
import { ADA, BEN } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test } from 'vitest'
import { startLocalSearch } from './start'

function setUp() {
  const { db, desktop, userDataDir, recordings } = setUpStoredData()
  onTestFinished(startLocalSearch({ recordings }))
  const add = addLocalRecording.bind(null, db, userDataDir)
  const find = async (query: unknown, limit?: number) => {
    const reply = await desktop.offline.queue.searchLocal(query as string, limit)
    if (!reply.ok) throw new Error(reply.code)
    return reply
  }
  return { db, desktop, add, find, queue: desktop.offline.queue }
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
      { clientStagingId: 'flat', title: 'a.mp3', excerpt: 'Only the greenhouse.', atSeconds: null },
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
  const { jsonPath } = add(ADA, { clientStagingId: 'talk', title: 'Budget' })
  expect(await find('hello')).toMatchObject({ total: 1 })
  await queue.renameLocalRow(asStagingId('talk'), 'Money')
  expect(await find('money hello')).toMatchObject({ hits: [{ title: 'Money' }] })
  rmSync(jsonPath)
  expect(await find('hello')).toMatchObject({ total: 0 })
  setCurrentUserId(BEN)
  expect(await find('money')).toMatchObject({ total: 0 })
  setCurrentUserId(null)
  await expect(find('money')).rejects.toThrow('NO_USER')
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
