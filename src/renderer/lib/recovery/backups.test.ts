/*
 * Exercises the backup code through its public functions, with the list in local storage and the
 * sounds in IndexedDB. Nearly all tests fill both with `backUp`, run one operation, and then
 * compare what is listed with what is stored. Because each sound is the name of its session, the
 * texts that `kept` reads back tell which sessions survived. The last test concerns the desktop's
 * WAV files instead, which are answered by a fake.
 */
import { audio } from '@bridge/namespaces/audio'
import { cache } from '@bridge/namespaces/cache'
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import {
  deleteBackups,
  deleteBackupsForSession,
  loadPendingUploads,
  markBackupPendingDeletion,
  setBackupKeepAnyway,
} from '@renderer/lib/recovery/backups/changes'
import type { PendingUpload } from '@renderer/lib/recovery/backups/entry'
import {
  findBackupIdBySessionId,
  getBackupAudio,
  getBackupAudioBySessionId,
  getExistingBackupBlobIds,
} from '@renderer/lib/recovery/backups/find'
import { changeRegistry, getPendingUploads, REGISTRY_KEY } from '@renderer/lib/recovery/backups/registry'
import { STORAGE_CAP_BYTES, saveLocalBackup } from '@renderer/lib/recovery/backups/save'
import { BACKUP_STORAGE_FULL_EVENT } from '@renderer/lib/recovery/backups/storage-full'
import { performSignOutCleanup } from '@renderer/lib/session/cleanup'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { DAY, HOUR } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { afterEach, expect, test, vi } from 'vitest'
import { reconcileBackupsAgainstVisibleList } from './backup-sweep'
import { releaseBackups } from './release-backups'
import { isSessionStoredOnServer } from './stored-on-server'
import { markSessionTranscriptOnly, TRANSCRIPT_ONLY_KEY } from './transcript-only'

// The mocks go first: while `put` or `transaction` still throws, the deletions would fail and
// leave their backups to the next test. The scan also finds records that a test has dropped from
// local storage.
afterEach(async () => {
  vi.restoreAllMocks()
  await deleteBackups(await loadPendingUploads(), 'Left behind:')
})

/** The sound is the session's name. `changes` are made in the registry alone. */
async function backUp(sessionId: string, { userId, ...changes }: Partial<PendingUpload> = {}): Promise<string> {
  const { id } = await saveLocalBackup(new Blob([sessionId]), sessionId, [{ start: 0, end: 1, text: 'Hello' }], userId)
  // The record keeps its copy as it was saved. A later scan takes only a missing owner or
  // `keepAnyway` from that copy, so a status, size or age set here stays in force.
  changeRegistry((entries) => entries.map((entry) => (entry.id === id ? { ...entry, ...changes } : entry)))
  return id
}

/**
 * Eviction goes by `uploadedAt`, so `sent(2 * HOUR)` is evicted before `sent(HOUR)`, whatever
 * their order of creation.
 */
const sent = (ageMs = 0) => ({ status: 'pending-deletion', uploadedAt: Date.now() - ageMs }) as const
/**
 * `store` checks both the class and the name. A plain `Error` would be passed on instead of
 * starting an eviction.
 */
const quotaError = () => new DOMException('Full', 'QuotaExceededError')

/** The sessions whose sound is really there. */
async function kept(): Promise<string[]> {
  // The ids come from the records, not from the registry, so an entry without a sound does not
  // count as kept.
  const sounds = [...((await getExistingBackupBlobIds()) ?? [])].map(
    async (id) => (await getBackupAudio(id))?.text() ?? '',
  )
  return (await Promise.all(sounds)).sort()
}

test('entries that local storage lost come back with their owner, their status and the choice to keep them', async () => {
  // These two functions write to the record as well as the registry, and the restoring below
  // depends on that.
  await setBackupKeepAnyway(await backUp('a', { userId: 'ada' }), true)
  await markBackupPendingDeletion(await backUp('b'), 'transcript', 'media')
  const before = getPendingUploads()
  expect(before).toMatchObject([
    { id: expect.stringMatching(/^rec_\d+_[0-9a-z]{6}$/), sizeBytes: 1, userId: 'ada', keepAnyway: true },
    { status: 'pending-deletion', mediaId: 'media', segments: [{ text: 'Hello' }] },
  ])

  // A list cut off in the middle is no array, so the registry reads as empty and both entries have
  // to come from the records.
  localStorage.setItem(REGISTRY_KEY, '[{"id": "rec_1')
  await loadPendingUploads()
  expect(getPendingUploads()).toEqual(before)
  expect(Object.values(localStorage), 'the damaged list is put aside').toContain('[{"id": "rec_1')

  // This time the entries are still listed and have lost only their protections, which are filled
  // in one by one from the copies.
  changeRegistry((entries) => entries.map((entry) => ({ ...entry, userId: undefined, keepAnyway: undefined })))
  expect(await loadPendingUploads()).toEqual(before)
})

test('a transcript too long for local storage does not cost the entry', async () => {
  // Six million characters exceed what local storage usually holds, so the first write fails and
  // the second one, without segments, succeeds.
  const { id } = await saveLocalBackup(new Blob(['sound']), 's', [{ start: 0, end: 1, text: 'x'.repeat(6_000_000) }])
  expect(getPendingUploads()).toMatchObject([{ id, segments: [] }])
})

test("a session's newest backup is found, and another account's never", async () => {
  await backUp('s', { createdAt: 1 })
  // The backup saved before this one has no owner and therefore counts as ada's too. It loses here
  // by its age alone.
  const hers = await backUp('s', { userId: 'ada' })
  await backUp('t', { userId: 'ben', createdAt: 2 })
  await saveLocalBackup(new Blob([]), 'empty', [])
  expect(await findBackupIdBySessionId('s', 'ada')).toBe(hers)
  expect([await getBackupAudioBySessionId('t', 'ada'), await getBackupAudioBySessionId('empty')]).toEqual([null, null])

  // Both backups of 's' go, the unowned one included, while ben's 't' is left alone.
  expect([await deleteBackupsForSession('t', 'ada'), await deleteBackupsForSession('s', 'ada')]).toEqual([0, 2])
  expect(await kept()).toEqual(['', 't'])
})

test('the cap evicts the oldest backups that the cloud has, and nothing when that would not be enough', async () => {
  const resize = (sessionId: string, share: number) =>
    changeRegistry((entries) =>
      entries.map((entry) =>
        entry.sessionId === sessionId ? { ...entry, sizeBytes: share * STORAGE_CAP_BYTES } : entry,
      ),
    )
  await backUp('owed', { createdAt: 1 })
  await backUp('pinned', { ...sent(3 * HOUR), keepAnyway: true })
  await backUp('newer', { ...sent(HOUR), sizeBytes: STORAGE_CAP_BYTES / 2 })
  await backUp('older', { ...sent(2 * HOUR), sizeBytes: STORAGE_CAP_BYTES / 2 })
  // The two halves fill the cap, and 'owed', 'pinned' and 'fits' add 4 + 6 + 4 bytes, so 14 are
  // too many. Evicting 'older' is enough and 'newer' stays. 'pinned' was sent earlier than either
  // but is not disposable.
  await backUp('fits')
  expect(await kept()).toEqual(['fits', 'newer', 'owed', 'pinned'])

  // Now 'owed' alone fills the cap. Evicting 'newer' would still leave 17 bytes too many (6 of
  // 'pinned', 4 of 'fits', 7 of 'refused'), so it must not be sacrificed in vain.
  resize('owed', 1)
  const onFull = vi.fn()
  window.addEventListener(BACKUP_STORAGE_FULL_EVENT, onFull, { once: true })
  await expect(backUp('refused')).rejects.toMatchObject({ name: 'BackupStorageFullError', code: 'BACKUP_STORAGE_FULL' })
  expect([await kept(), onFull.mock.calls.length]).toEqual([['fits', 'newer', 'owed', 'pinned'], 1])
})

test('a full disk is treated like the cap', async () => {
  await backUp('sent', sent())
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  // Only one `put` throws. The retry after the eviction of 'sent' reaches the real store.
  put.mockThrowOnce(quotaError())
  await backUp('first')
  // Only 'first' is left, which the cloud does not have, so nothing can be evicted and there is no
  // retry.
  put.mockThrowOnce(quotaError())
  await expect(backUp('second')).rejects.toMatchObject({ code: 'BACKUP_STORAGE_FULL' })
  expect([await kept(), getPendingUploads().length]).toEqual([['first'], 1])
})

test('a sweep deletes only what the cloud has', async () => {
  const report = vi.fn(json({ success: true }))
  fakeCloud().answer('POST /observability/backup-backstop-fired', report)
  await pushCurrentUserToMain((await storeSession()).user.id)
  await backUp('owed', { createdAt: Date.now() - 30 * DAY, mediaId: 'm' })
  // An entry without a status counts as not uploaded, so its great age does not matter.
  await backUp('legacy', { createdAt: 1, status: undefined })
  await backUp('pinned', { ...sent(4 * DAY), mediaId: 'm', keepAnyway: true })
  // The age counts from the upload, not from the recording: 71 hours are too few, while the 73 of
  // 'stale' are enough.
  await backUp('waiting', { ...sent(71 * HOUR), createdAt: 1 })
  // Sent just now, but its `mediaId` is in the visible list, so it need not wait.
  await backUp('listed', { ...sent(), mediaId: 'm' })
  await backUp('stale', sent(73 * HOUR))
  await reconcileBackupsAgainstVisibleList(new Set(['m']))
  expect(await kept()).toEqual(['legacy', 'owed', 'pinned', 'waiting'])
  await expect.poll(() => report.mock.calls.length).toBe(1)
})

test('signing out keeps what the cloud does not have, under the name of the user who leaves', async () => {
  await Promise.all([backUp('unowned'), backUp('his', { userId: 'ben' })])
  await backUp('sent', sent())
  await performSignOutCleanup(undefined, 'ada')
  // With the registry gone, the owners can only come from the records, which proves that the stamp
  // was written there too.
  localStorage.clear()
  const owners = (await loadPendingUploads()).map(({ sessionId, userId }) => `${sessionId} ${userId}`)
  expect(owners.sort()).toEqual(['his ben', 'unowned ada'])
})

test('a store that cannot be read is never taken for an empty one', async () => {
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockThrow(new Error('damaged'))
  expect(await getExistingBackupBlobIds()).toBeNull()
  await expect(getBackupAudioBySessionId('nothing')).rejects.toThrow('damaged')
})

test('a finished WAV goes only when the library has a transcript of it and its sound was sent', async () => {
  const wavs = [
    { sessionId: 'done' },
    { sessionId: 'no-transcript' },
    { sessionId: 'words-only' },
    { sessionId: 'crashed', state: 'active' },
  ]
  fakeDesktop.handle(audio.scanOrphans, () => wavs.map((wav) => ({ state: 'completed', ...wav }) as OrphanWav))
  fakeDesktop.handle(audio.cleanupCompletedWav, () => ({ deleted: true }) as const)
  // The library lists a session under another id than its WAV has. Only `streamingSessionId` links
  // the two.
  fakeDesktop.handle(cache.getSessions, () =>
    wavs.map(({ sessionId }) => ({ id: `work-${sessionId}`, settings: { streamingSessionId: sessionId } })),
  )
  const library = ['done', 'words-only', 'crashed'].map((id) => ({ sessionId: `work-${id}` }))

  // The mark of 'words-only' can no longer be read. Even after a new mark is added, no WAV may go,
  // not even that of 'done'.
  localStorage.setItem(TRANSCRIPT_ONLY_KEY, '["words-o')
  markSessionTranscriptOnly('other')
  await releaseBackups(library)
  expect(fakeDesktop.callsOf(audio.cleanupCompletedWav), 'while the marks cannot be read').toEqual([])

  localStorage.clear()
  markSessionTranscriptOnly('words-only')
  await releaseBackups(library)
  expect(fakeDesktop.callsOf(audio.cleanupCompletedWav)).toEqual([['done']])
  expect(isSessionStoredOnServer('done'), 'so that its file is not reported as gone').toBe(true)
})
