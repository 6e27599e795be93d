import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Fault } from '@cloud/http/faults'
import { setServiceValue } from '@cloud/store/service-values'
import { setCloudLocation } from '@main/cloud/addresses'
import { endsPass } from '@main/cloud/cloud-pass'
import { upsertAndPruneTranscripts, upsertTranscriptDetail } from '@main/database/cache/cached-transcripts'
import { getLocalAudioPath } from '@main/database/local/audio-paths'
import { appendMessage } from '@main/database/local/chats'
import { upsertLocalTranslation } from '@main/database/local/translations'
import { execute } from '@main/database/statements'
import { setSyncScope } from '@main/database/sync/pending-sync-levels'
import { withStagingLock } from '@main/offline/recordings/staging-lock'
import { asStagingId, asUserId } from '@shared/ids'
import { localChatIdOf } from '@shared/recordings/transcript-chat-id'
import { startTestCloud } from '@test/fixtures/cloud'
import { setUpSync, signIn } from '@test/fixtures/sync'
import { expect, test } from 'vitest'
import { followAccount } from './emptied-trash'
import { serveLocalCopies } from './recordings/start'

const EMPTIED = '/sessions/emptied'

async function setUpArrived(...names: string[]) {
  const sync = await setUpSync()
  const { db, cloud, ada, service, add, listCloud } = sync
  const userId = asUserId(ada.id)
  const paths = Object.fromEntries(names.map((name) => [name, add(name, {}, { title: name }).audioPath]))
  await service.flushOnce()
  const listed = await listCloud()
  const find = (name: string) => listed.find(({ fileName }) => fileName === name)
  return {
    ...sync,
    userId,
    idOf: (name: string) => find(name)?.id ?? '',
    /** The whole month passes. */
    async expire(...names: string[]) {
      for (const name of names) await cloud.call(ada, 'DELETE', `/sessions/${find(name)?.sessionId}`)
      cloud.passDays(32)
      signIn(cloud, ada)
    },
    isHere: (name: string) => existsSync(paths[name] ?? ''),
    read: () => followAccount({ db, userId, signal: new AbortController().signal }, sync.recordings),
  }
}

test('what the account deletes for good leaves nothing here, and the rest stays', async () => {
  const { db, desktop, userId, idOf, expire, isHere, read, listCloud } = await setUpArrived('Larch', 'Birch')
  const keepList = async () => {
    const listed = await listCloud()
    upsertAndPruneTranscripts(
      db,
      userId,
      listed.map((row) => ({ ...row })),
    )
  }
  await keepList()
  for (const name of ['Larch', 'Birch']) {
    const id = idOf(name)
    upsertTranscriptDetail(db, userId, id, { fullText: `Wood of ${name}` })
    await desktop.notes.saveEnhanced(id, name, '[]')
    upsertLocalTranslation(db, userId, { recordingId: id, language: 'de', translatedText: name })
    const ensureSession = { userId, modelUsed: 'model', sourceTranscriptId: id }
    appendMessage(db, userId, { sessionId: localChatIdOf(id, userId), role: 'user', content: name, ensureSession })
  }
  const countOf = (word: string) => db.serialize().toString('latin1').split(new RegExp(word, 'i')).length - 1
  await expire('Larch')
  await keepList()
  for (const name of ['Larch', 'Birch']) expect(countOf(name)).toBeGreaterThan(3)

  await read()
  expect(countOf('Larch')).toBe(0)
  expect(countOf('Birch')).toBeGreaterThan(3)
  expect([isHere('Larch'), isHere('Birch')]).toEqual([false, true])
})

test.each<[what: string, fault: Fault | 'signed out' | 'another account' | 'stopped']>([
  ['an error', { kind: 'status', status: 503 }],
  ['a service that does not know the question', { kind: 'status', status: 404 }],
  ["a hotel's page", { kind: 'nonsense' }],
  ['an answer of another kind', { kind: 'nonsense', body: '{"transcriptIds":"all"}' }],
  ['an empty list', { kind: 'nonsense', body: '{"transcriptIds":[]}' }],
  ['no service', 'stopped'],
  ['nobody signed in', 'signed out'],
  ['another account', 'another account'],
])('%s deletes nothing here, and the next true answer does', async (_, fault) => {
  const { cloud, ada, ben, expire, isHere, read } = await setUpArrived('Larch')
  await expire('Larch')
  if (fault === 'stopped') await cloud.stop()
  else if (typeof fault === 'string') signIn(cloud, fault === 'signed out' ? null : ben)
  else cloud.fail({ ...fault, path: EMPTIED })
  // Any other error would have it asked again every few seconds.
  await read().catch((error: unknown) => expect(endsPass(error, new AbortController().signal)).toBe(true))
  expect(isHere('Larch')).toBe(true)

  if (fault === 'stopped') await cloud.start()
  cloud.clearFaults()
  signIn(cloud, ada)
  await read()
  expect(isHere('Larch')).toBe(false)
})

test('a file that was transcribed again outlives its first recording in the account', async () => {
  const { db, desktop, add, userId, idOf, expire, isHere, read } = await setUpArrived('Again', 'Back')
  await expire('Again', 'Back')
  add('Again', { sync_scope: 'local' })
  await read()
  expect([isHere('Again'), isHere('Back')]).toEqual([true, false])
  expect(getLocalAudioPath(db, userId, idOf('Again'))).toBeNull()
  expect(await desktop.offline.queue.deleteLocalRow(asStagingId('Again'))).toMatchObject({ ok: true })
})

test('a recording that came back from the Trash here stays, when its copy in the account goes', async () => {
  const { db, desktop, cloud, service, add, rowOf, userId, expire, read } = await setUpArrived()
  const { audioPath } = add('Diary')
  cloud.fail({ kind: 'cut', afterWork: true, path: '/recover-offline', times: 1 })
  await service.flushOnce()
  await desktop.offline.queue.trashLocalRow(asStagingId('Diary'))
  await service.flushOnce()
  setSyncScope(db, userId, asStagingId('Diary'), 'local')
  await desktop.offline.queue.restoreLocalRow(asStagingId('Diary'))
  await service.flushOnce()
  await expire()
  expect(cloud.service.store.all('SELECT * FROM emptied_recordings')).toHaveLength(1)

  await read()
  expect([existsSync(audioPath), rowOf('Diary')?.trashed_at]).toEqual([true, null])
})

test('a recording that was listed here again, as its copy went, keeps its files and its notes', async () => {
  const { db, desktop, idOf, expire, isHere, read } = await setUpArrived('Larch', 'Birch')
  serveLocalCopies()
  execute(db, 'UPDATE local_audio_paths SET created_at = 1')
  const [larch, birch] = [idOf('Larch'), idOf('Birch')]
  for (const id of [larch, birch]) await desktop.notes.save(id, `Of ${id}`)
  await expire('Larch', 'Birch')
  expect(await desktop.transcript.restoreLocalIfCloudGone(larch)).toMatchObject({ outcome: 'restored' })
  await read()
  expect([isHere('Larch'), isHere('Birch')]).toEqual([true, false])
  expect(await desktop.notes.load('local-staging:Larch')).toMatchObject({ raw_content: `Of ${larch}` })
})

test('so does one that the person opens at that very moment', async () => {
  const { db, desktop, cloud, idOf, expire, isHere, read, listCloud } = await setUpArrived('Larch')
  serveLocalCopies()
  execute(db, 'UPDATE local_audio_paths SET created_at = 1')
  const id = idOf('Larch')
  const meeting = await desktop.meeting.start()
  await desktop.notes.save(meeting.id, 'Said there')
  execute(db, 'UPDATE meeting_sessions SET transcript_id = ? WHERE id = ?', id, meeting.id)
  await expire('Larch')
  let endOtherWork = () => {}
  const otherWork = new Promise<void>((resolve) => {
    endOtherWork = resolve
  })
  void withStagingLock(asStagingId('Larch'), () => otherWork)
  const restored = desktop.transcript.restoreLocalIfCloudGone(id)
  await expect.poll(() => cloud.requestsTo(`/transcripts/${id}`)).toHaveLength(1)
  await listCloud()
  const reading = read()
  await expect.poll(() => cloud.requestsTo(EMPTIED)).toHaveLength(1)
  await listCloud()
  endOtherWork()
  await reading
  expect([await restored, isHere('Larch')]).toMatchObject([{ outcome: 'restored' }, true])
  expect(await desktop.notes.load(meeting.id)).toMatchObject({ raw_content: 'Said there' })
})

test.each(['lost', 'repaired in part'])(
  'when the store of the account is %s, what it no longer has is listed here again',
  async (damage) => {
    const { db, desktop, cloud, ada, idOf, isHere, read, listCloud } = await setUpArrived('Larch', 'Birch', 'Elm')
    execute(db, 'UPDATE local_audio_paths SET created_at = 1')
    const sessions = new Map((await listCloud()).map(({ fileName, sessionId }) => [fileName, sessionId]))
    const elm = idOf('Elm')
    await desktop.notes.save(idOf('Larch'), 'Of Larch')
    await cloud.call(ada, 'DELETE', `/sessions/${sessions.get('Birch')}`)
    await read()
    let after = cloud
    if (damage === 'lost') {
      await cloud.stop()
      rmSync(join(cloud.dataDir, 'cloud.db'))
      after = await startTestCloud(cloud.dataDir)
      setCloudLocation(after.service.addresses)
      signIn(after, ada)
    } else {
      const { store } = cloud.service
      for (const name of ['Larch', 'Birch']) store.run('DELETE FROM work_sessions WHERE id = ?', sessions.get(name))
      setServiceValue(store, 'repaired_at', '1')
    }
    // The first round fails at a recording.
    after.fail({ kind: 'status', status: 503, path: `/transcripts/${idOf('Larch')}`, times: 1 })
    await read()
    await read()

    const listed = await desktop.offline.queue.listLocalOnly()
    const inTrash = Object.fromEntries(listed.map((row) => [row.client_staging_id, row.trashed_at !== null]))
    expect(inTrash).toEqual({ Larch: false, Birch: true, ...(damage === 'lost' && { Elm: false }) })
    expect(await desktop.notes.load('local-staging:Larch')).toMatchObject({ raw_content: 'Of Larch' })
    expect(['Larch', 'Birch', 'Elm'].map(isHere)).toEqual([true, true, true])
    const seen = after.requests.length
    await read()
    expect(after.requests.slice(seen).map(({ path }) => path.replace(/.*protected|\?.*/g, ''))).toEqual([
      EMPTIED,
      '/sessions/trash',
    ])
    if (damage !== 'lost') expect(await desktop.transcript.hasLocalAudio(elm)).toMatchObject({ hasLocal: true })
  },
)
