/*
 * Checks which leftovers of a failure are offered for recovery, and that a recording with several
 * copies counts once. `leftBehind` sets what the fake desktop reports and `startSave` marks a save
 * as running; then `scanRecoverableCount` or the hook gives the number. Heartbeats and backups
 * outlive a test function, so the helpers that make them also register their removal. The last
 * test calls the presence functions directly, without a desktop.
 */
import { audio } from '@bridge/namespaces/audio'
import { recording } from '@bridge/namespaces/recording'
import { type SaveQueueRow, saveQueue } from '@bridge/namespaces/save-queue'
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import {
  BEAT_MS,
  DONE_KEEP_MS,
  isSaveRunning,
  listSaves,
  markSaveFinished,
  markSaveRunning,
  STALE_MS,
  STORAGE_KEY,
} from '@renderer/lib/recording/save-heartbeat'
import { deleteBackup, markBackupPendingDeletion } from '@renderer/lib/recovery/backups/changes'
import { saveLocalBackup } from '@renderer/lib/recovery/backups/save'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { WAV_HEADER_BYTES } from '@shared/audio/wav'
import { DAY } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { renderHook } from '@test/pages/render'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { beginRecoverableCount, useRecoverableCount } from './count'
import { registerCurrentSession } from './current-sessions'
import { detectDisappearedRecords, partitionByAudioPresence, type SoundClaim } from './presence'
import { scanRecoverableCount } from './scan'
import { markSessionStoredOnServer } from './stored-on-server'

// With no stored list, the module would fall back on the saves of the previous test.
beforeEach(() => localStorage.setItem(STORAGE_KEY, '[]'))

/**
 * Ends the save with the test, since one that still counts as running would hide its row and its
 * WAV from a later scan.
 */
function startSave(id: string, otherIds: string[] = []) {
  markSaveRunning(id, otherIds)
  onTestFinished(() => markSaveFinished(id))
}

/**
 * A case names only the fields it is about. The defaults are a failed save made just now, well
 * within the 60-day limit, and a WAV with no `state`, for which `graceEndOf` returns 0, so it is
 * offered without the 90-second wait.
 */
function leftBehind(rows: Partial<SaveQueueRow>[], wavs: Partial<OrphanWav>[] = []) {
  const failed = { id: 'save', status: 'failed', created_at: Date.now() }
  const state = { kind: 'meeting', meetingSessionId: 'recorded-now', isOwner: false, interrupted: null } as const
  fakeDesktop.handle(recording.getState, () => state)
  fakeDesktop.handle(saveQueue.getAllNonComplete, () => rows.map((row) => ({ ...failed, ...row }) as SaveQueueRow))
  fakeDesktop.handle(audio.scanOrphans, () =>
    wavs.map((wav) => ({ sessionId: 'lost', fileSizeBytes: 999, ...wav }) as OrphanWav),
  )
}

test('a save beats until it ends, and one that stopped beating does not count as running', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  markSaveRunning('s')
  // Marking the same id again extends its one entry, drops the empty, null and repeated ids, and
  // starts no second timer.
  markSaveRunning('s', ['wav', '', null, 's'])
  expect([listSaves().map(({ ids }) => ids), vi.getTimerCount()]).toEqual([[['s', 'wav']], 1])

  // Advancing fake timers also fires the beats on the way, so the save stays fresh for twice the
  // stale time.
  vi.advanceTimersByTime(2 * STALE_MS)
  expect(isSaveRunning('wav')).toBe(true)
  // This moves the clock but fires no timer, so the last beat is suddenly too old. The timer
  // survives, and its next beat revives the save.
  vi.setSystemTime(Date.now() + STALE_MS)
  expect(isSaveRunning('wav'), 'as after a crash, or a sleep').toBe(false)
  vi.advanceTimersByTime(BEAT_MS)
  expect(isSaveRunning('wav'), 'after the sleep').toBe(true)

  markSaveFinished('s')
  // A finished save stays listed for `DONE_KEEP_MS`, hence one entry although nothing runs or
  // beats.
  expect([isSaveRunning('s'), listSaves().length, vi.getTimerCount()]).toEqual([false, 1, 0])
  vi.advanceTimersByTime(DONE_KEEP_MS)
  expect(listSaves()).toEqual([])
})

test.each(['{{{', '{}', '[7, {"id": 1}]', '[]'])(
  'a save is known although the storage is full and holds %s',
  (stored) => {
    localStorage.setItem(STORAGE_KEY, stored)
    // The write fails and the storage keeps `stored`, so the answer cannot come from there.
    const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('Full', 'QuotaExceededError')
    })
    startSave('s')
    full.mockRestore()
    expect(isSaveRunning('s')).toBe(true)
  },
)

// The last number is the expected count. A live save claims `lost`, so it and its WAV make 1. A
// given-up save claims nothing and is not counted, so there the 1 is the WAV. At 61 days a save is
// dropped before claims are collected, which frees its WAV in the same way.
test.each<[string, Partial<SaveQueueRow>[], Partial<OrphanWav>[], number]>([
  ['a failed save', [{ error_message: 'audio_demoted_timeout' }], [], 1],
  ['a save that the person discarded', [{ error_message: 'audio_demoted_discard' }], [], 0],
  ['a save that was given up, and its WAV', [{ id: 'lost', error_message: 'finalize_winner_failed' }], [{}], 1],
  ['a save that lacks only its AI notes', [{ media_id: 'm' }], [], 0],
  ['a long meeting that is being recorded', [{ id: 'recorded-now', status: 'uploading_incremental' }], [], 0],
  ['a save that runs', [{ id: 'running', status: 'uploading' }], [{ sessionId: 'its-wav' }], 0],
  ['a save and its own WAV', [{ streaming_session_id: 'lost' }], [{}], 1],
  ['a save too old to have sound', [{ created_at: Date.now() - 61 * DAY }], [], 0],
  ['the WAV of such a save', [{ id: 'lost', created_at: Date.now() - 61 * DAY }], [{}], 1],
  ['a WAV with one byte of sound', [], [{ fileSizeBytes: WAV_HEADER_BYTES + 1 }], 1],
  ['a bare header', [], [{ fileSizeBytes: WAV_HEADER_BYTES }], 0],
  ['WAVs that are in the cloud or being written', [], [{ sessionId: 'stored' }, { sessionId: 'current' }], 0],
])('to recover: %s', async (_, rows, wavs, count) => {
  // `its-wav` is in use only through the save `running`, whose entry lists it as another id.
  startSave('running', ['its-wav'])
  markSessionStoredOnServer('stored')
  registerCurrentSession('current')
  leftBehind(rows, wavs)
  expect(await scanRecoverableCount()).toBe(count)
})

test('a backup counts once with its WAV or its save, and only for its owner until the cloud has it', async () => {
  await pushCurrentUserToMain('ada')
  const backUp = async (sessionId: string, userId?: string) => {
    const { id } = await saveLocalBackup(new Blob(['sound']), sessionId, [], userId)
    onTestFinished(() => deleteBackup(id))
    return id
  }
  await Promise.all([backUp('alone'), backUp('lost', 'ada'), backUp('his', 'ben'), backUp('being-saved')])
  await markBackupPendingDeletion(await backUp('sent'), 'transcript', 'media')
  await backUp('stored')
  markSessionStoredOnServer('stored')
  startSave('being-saved')
  leftBehind([{ backup_id: await backUp('of-a-save') }], [{ sessionId: 'lost' }])
  // The 3 are `alone`, the WAV `lost`, which claims its recording before the backup does, and the
  // failed save, whose `backup_id` covers `of-a-save`.
  expect(await scanRecoverableCount()).toBe(3)
})

test('the count follows saves and announcements, the last that began, and outlives a scan that fails', async () => {
  leftBehind([{ id: 'a' }, { id: 'b' }])
  const { result } = renderHook(useRecoverableCount)
  await expect.poll(() => result.current).toBe(2)
  startSave('a')
  await expect.poll(() => result.current).toBe(1)

  // From here a scan rejects, so a new number can only come from an announcement.
  fakeDesktop.handle(saveQueue.getAllNonComplete, () => Promise.reject(new Error('locked')))
  const showEarlier = beginRecoverableCount()
  beginRecoverableCount()(3)
  // It reports last but began first, so its 2 must not replace the 3.
  showEarlier(2)
  startSave('b')
  await expect.poll(() => result.current).toBe(3)
})

test('only sound that is known to be gone leaves the offer', () => {
  const row = (rowKey: string, kind: SoundClaim['kind'] = 'disk-active') => ({
    rowKey,
    kind,
    sessionId: rowKey,
    sizeBytes: 900,
  })
  const { offered, vanished } = partitionByAudioPresence(
    ['there', 'gone', 'empty', 'locked'].map((key) => row(key)),
    ({ rowKey }) => {
      if (rowKey === 'locked') throw new Error('EACCES')
      // With a 44-byte header, 45 bytes hold sound and 44 hold none. `gone` has no size here, so
      // its probed size becomes null. The error for `locked` means unknown, not missing, so that
      // row stays with its claimed 900 bytes.
      return { exists: rowKey !== 'gone', sizeBytes: { there: 45, empty: 44 }[rowKey], headerBytes: 44 }
    },
  )
  expect(offered).toMatchObject([
    { rowKey: 'there', sizeBytes: 45 },
    { rowKey: 'locked', sizeBytes: 900 },
  ])
  expect(vanished).toMatchObject([
    { reason: 'audio-file-missing', probedSizeBytes: null },
    { reason: 'audio-file-empty', claimedSizeBytes: 900 },
  ])

  // `went` is listed twice but reported once, because its key is marked as accounted for on the
  // first pass. `backup` is skipped, as its kind is not a WAV on the disk.
  const before = [row('stays'), row('resolved'), row('went'), row('went'), row('backup', 'indexeddb')]
  expect(detectDisappearedRecords(before, ['stays'], ['resolved'])).toMatchObject([{ rowKey: 'went' }])
})
