import type { SaveQueueRow } from '@bridge/namespaces/save-queue'
import type { OrphanWav } from '@bridge/namespaces/wav-backups'
import { desktop } from '@renderer/lib/desktop'
import type { PendingUpload } from '@renderer/lib/recovery/backups/entry'
import { getExistingBackupBlobIds, listUnsent } from '@renderer/lib/recovery/backups/find'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { isLiveSessionDiscardedOnDevice } from '@renderer/lib/upload/discard-guard'
import { DAY, SECOND, type Seconds } from '@shared/time/durations'
import { wasGivenUpHere } from './current-sessions'
import { partitionByAudioPresence, type SoundClaim, type VanishedRecord } from './presence'
import {
  collectSaveQueueClaims,
  isInUse,
  sessionIdsOfSave,
  shouldCountOrphanWav,
  shouldCountSaveQueueRow,
} from './recoverable-shapes'
import { isDealtWith, useRecoveryStates } from './row-states'
import { isSessionStoredOnServer } from './stored-on-server'

/** An older row points at sound that has long been cleared away. */
const STALE_SAVE_QUEUE_POINTER_MAX_AGE_MS = 60 * DAY

/**
 * A recording that was just stopped, maybe in another window, and whose save has not begun yet, is not lost. One that was
 * stopped before this page was loaded was cut off with the page before it.
 */
const COMPLETED_WAV_GRACE_MS = 90 * SECOND

type Source =
  | { kind: 'disk-active' | 'disk-completed'; wav: OrphanWav }
  | { kind: 'indexeddb'; backup: PendingUpload }
  | { kind: 'sqlite-queue'; save: SaveQueueRow }

/** A recording of the signed-in user that waits to be brought back. `sessionId` names its sound, or its save. */
export type RecoverableRow = Source &
  SoundClaim & {
    createdAtMs: number
    /** Of what is on the disk. */
    estimatedDurationSec: Seconds | null
    /** The rest is only in the window that recorded it. */
    hasGaps: boolean
  }

export interface RecoverableScan {
  /** Newest first. Each recording once: by its save, or else by its WAV, or else by its backup. */
  rows: RecoverableRow[]
  /** The backups whose sound is gone. */
  vanished: VanishedRecord[]
  /** Of every WAV that is there, offered or not. */
  wavSessionIds: string[]
  /** The person discarded these recordings, and files of them are left. */
  discardedSessionIds: string[]
  /** When a fresh WAV that was left out comes of age. */
  rescanAt: number | null
}

/** Rejects when it cannot be determined. */
export async function scanRecoverables(now = Date.now()): Promise<RecoverableScan> {
  const userId = getCurrentUserId()
  const [allSaves, wavs, backups, backupIds, recording] = await Promise.all([
    desktop.saveQueue.getAllNonComplete(),
    desktop.audio.scanOrphans(),
    // During a sign-out nobody is signed in, and every backup would seem to be this user's.
    userId ? listUnsent(userId) : [],
    getExistingBackupBlobIds(),
    desktop.recording.getState(),
  ])
  const saves = allSaves.filter(({ created_at }) => !isSaveQueuePointerAgedOut(created_at, now))
  const claims = collectSaveQueueClaims(saves)
  /** True for the first copy of a recording that has no save. */
  function claim({ sessionId }: { sessionId: string }): boolean {
    if (claims.sessionIds.has(sessionId)) return false
    claims.sessionIds.add(sessionId)
    return true
  }

  const lostWavs = wavs.filter(shouldCountOrphanWav).filter(claim)
  const graceEnds = lostWavs.map(graceEndOf).filter((end) => now <= end)
  const lostBackups = backups.filter(({ id, sessionId, sizeBytes, keepAnyway }) => {
    const isSafe = claims.backupIds.has(id) || isInUse(sessionId) || isSessionStoredOnServer(sessionId)
    return sizeBytes > 0 && !keepAnyway && !isSafe
  })
  const { offered, vanished } = partitionByAudioPresence(lostBackups.map(rowOfBackup), ({ rowKey, sizeBytes }) => ({
    exists: backupIds?.has(rowKey),
    sizeBytes,
  }))
  const sounds = [...lostWavs.filter((wav) => now > graceEndOf(wav)).map(rowOfWav), ...offered.filter(claim)]
  const discardedSessionIds = await findDiscarded(sounds)
  // A long meeting has its row while a window still records it.
  const lostSaves = saves.filter((save) => shouldCountSaveQueueRow(save) && save.id !== recording.meetingSessionId)
  const rows = [
    ...lostSaves.map((save) => rowOfSave(save, wavs)),
    ...sounds.filter(({ sessionId }) => !discardedSessionIds.includes(sessionId)),
  ]
  return {
    rows: rows.sort((a, b) => b.createdAtMs - a.createdAtMs),
    vanished: vanished.filter(({ sessionId }) => !claims.sessionIds.has(sessionId)),
    wavSessionIds: wavs.map(({ sessionId }) => sessionId),
    discardedSessionIds,
    rescanAt: graceEnds.length > 0 ? Math.min(...graceEnds) + 1 : null,
  }
}

export async function scanRecoverableCount(now = Date.now()): Promise<number> {
  return countWaiting((await scanRecoverables(now)).rows)
}

/** How many the person has still to do something about. The recover page also lists what is being recovered. */
export function countWaiting(rows: readonly RecoverableRow[]): number {
  const states = useRecoveryStates.getState()
  return rows.filter((row) => !isInLibrary(row) && !isDealtWith(states[row.rowKey])).length
}

/** Only its AI notes are missing. */
export function isInLibrary(row: RecoverableRow): boolean {
  return row.kind === 'sqlite-queue' && Boolean(row.save.media_id)
}

function isSaveQueuePointerAgedOut(createdAtMs: number, now: number): boolean {
  return createdAtMs > 0 && now - createdAtMs > STALE_SAVE_QUEUE_POINTER_MAX_AGE_MS
}

/** A WAV whose discard could still have been undone is offered again. */
async function findDiscarded(sounds: RecoverableRow[]): Promise<string[]> {
  const ids = sounds.filter((row) => !('wav' in row && row.wav.isDiscardPending)).map(({ sessionId }) => sessionId)
  const areDiscarded = await Promise.all(ids.map((id) => isLiveSessionDiscardedOnDevice(id)))
  return ids.filter((_, index) => areDiscarded[index])
}

function graceEndOf({ sessionId, state, isDiscardPending, modifiedAt }: OrphanWav): number {
  const stoppedAtMs = Date.parse(modifiedAt)
  // After the clock was set back, an old file can seem to be from the future.
  const isOfThisPage = stoppedAtMs >= performance.timeOrigin && stoppedAtMs <= Date.now()
  const isFresh = isOfThisPage && !isDiscardPending && !wasGivenUpHere(sessionId)
  return state === 'completed' && isFresh ? stoppedAtMs + COMPLETED_WAV_GRACE_MS : 0
}

function rowOfSave(save: SaveQueueRow, wavs: OrphanWav[]): RecoverableRow {
  const wav = wavs.find(({ sessionId }) => sessionIdsOfSave(save).includes(sessionId))
  return {
    kind: 'sqlite-queue',
    save,
    rowKey: save.id,
    sessionId: save.id,
    createdAtMs: save.created_at,
    sizeBytes: wav?.fileSizeBytes ?? null,
    estimatedDurationSec: wav?.estimatedDurationSec ?? null,
    hasGaps: wav?.hasGaps ?? false,
  }
}

function rowOfWav(wav: OrphanWav): RecoverableRow {
  return {
    kind: `disk-${wav.state}`,
    wav,
    rowKey: wav.sessionId,
    sessionId: wav.sessionId,
    createdAtMs: Date.parse(wav.createdAt),
    sizeBytes: wav.fileSizeBytes,
    estimatedDurationSec: wav.estimatedDurationSec,
    hasGaps: wav.hasGaps,
  }
}

function rowOfBackup(backup: PendingUpload): RecoverableRow {
  return {
    kind: 'indexeddb',
    backup,
    rowKey: backup.id,
    sessionId: backup.sessionId,
    createdAtMs: backup.createdAt,
    sizeBytes: backup.sizeBytes,
    estimatedDurationSec: null,
    hasGaps: false,
  }
}
