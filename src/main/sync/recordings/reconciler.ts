/** Brings back rows that an earlier run left behind, or that were lost while their files were not. */
import { randomUUID } from 'node:crypto'
import { statSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { listSyncedStagingIds } from '@main/database/local/audio-paths'
import { listStoringJobs } from '@main/database/local/transcribe-queue'
import { listStagingIdsOfOpenSaves } from '@main/database/meetings/save-queue'
import { type Db, transaction } from '@main/database/statements'
import {
  enqueueSyncRow,
  getRecordingOwnerId,
  listFailedRows,
  listUploading,
  markLocalRowTrashed,
} from '@main/database/sync/pending-sync'
import * as states from '@main/database/sync/pending-sync-states'
import {
  hasValidationErrorRedriveRun,
  markValidationErrorRedriveDone,
  readSyncState,
  writeSyncState,
} from '@main/database/sync/sync-state'
import { existingFile, getOwnFolder } from '@main/files/own-folders'
import { readStagingScreenVideo } from '@main/meeting/screen-video/attach'
import { findStagingMedia } from '@main/offline/recordings/audio/find-media'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { toSurface } from '@main/offline/recordings/ledger'
import { getStagingPath, parseStagingPath, readStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { asStagingId, type StagingId, type UserId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { MINUTE, type Milliseconds } from '@shared/time/durations'
import { readSentMark } from './sent-mark'

const log = createLogger('offline-pending-sync-reconciler')

const STUCK_UPLOADING_THRESHOLD_MS = 30 * MINUTE
const ORPHANED_UPLOADING_MAX_RETRY_ATTEMPTS = 5
const MAX_FILES_PER_RUN = 100_000

interface StuckUploadingSweepResult {
  inspected: number
  reset: number
  failed: number
}

interface RestoreSummary {
  scanned: number
  restored: number
  alreadyPresent: number
  parseErrors: number
  insertErrors: number
}

/** A new database knows nothing of the recordings that lie here: the old one was lost, or the profile was copied. */
export async function reconcileNewDatabase(db: Db, userId: UserId): Promise<void> {
  const key = `staging_reconciled:${userId}` as const
  if (readSyncState(db, key)) return
  const { restored } = await reconcileOfflinePendingSyncFromStaging(db, userId)
  writeSyncState(db, key, `${restored}`)
  if (restored > 0) log.info(`${restored} recordings are listed again`)
}

/** Once in a database's life: an earlier service refused what the present one takes. */
export function redriveValidationErrorsOnce(db: Db, userId: UserId): void {
  if (hasValidationErrorRedriveRun(db)) return
  for (const { id, error_text } of listFailedRows(db, userId)) {
    if (error_text?.includes('VALIDATION_ERROR')) states.resetNetworkFailedRowToPending(db, id)
  }
  markValidationErrorRedriveDone(db)
}

/**
 * To be called while nothing is being sent: a row that is `uploading` since before this run was cut off by a crash. One
 * that is cut off every time fails in the end.
 */
export function sweepStuckUploadingRows(
  db: Db,
  userId: UserId,
  { now = Date.now(), processStartedAt = 0 } = {},
): StuckUploadingSweepResult {
  const cutoff = Math.max(now - STUCK_UPLOADING_THRESHOLD_MS, processStartedAt)
  // One from the future is from before the clock was set back.
  const stuck = listUploading(db, userId).filter(({ updated_at: at }) => at < cutoff || at > now)
  const exhausted = stuck.filter((row) => row.retry_count >= ORPHANED_UPLOADING_MAX_RETRY_ATTEMPTS)
  for (const row of stuck) {
    if (exhausted.includes(row)) states.markFailed(db, row.id, states.ORPHANED_UPLOADING_BUDGET_EXHAUSTED_MARKER)
    else states.resetOrphanedUploadingRowToPending(db, row.id)
  }
  if (stuck.length > 0) log.info(`${stuck.length} uploads were cut off; ${exhausted.length} of them are given up`)
  return { inspected: stuck.length, reset: stuck.length - exhausted.length, failed: exhausted.length }
}

/**
 * Returns how many rows are tried again that failed for want of a network, or though their words have arrived: an upload that
 * was cut off too often, or an earlier version's refused sound.
 */
export function sweepNetworkFailedSyncRows(db: Db, userId: UserId): number {
  const failed = listFailedRows(db, userId).filter(
    (row) => row.server_transcript_id || states.isNetworkFailureErrorText(row.error_text),
  )
  return failed.filter((row) => states.resetNetworkFailedRowToPending(db, row.id)).length
}

/**
 * Lists recordings again whose rows were lost with the database, or only the one that is asked for. They stay on this
 * computer, whatever their level was. A recording that went to the cloud has no row either, and is left out.
 */
export async function reconcileOfflinePendingSyncFromStaging(
  db: Db,
  userId: UserId,
  only?: StagingId,
): Promise<RestoreSummary> {
  const summary = { scanned: 0, restored: 0, alreadyPresent: 0, parseErrors: 0, insertErrors: 0 }
  const known = only ? new Set<string>() : listKnownStagingIds(db)
  for (const stagingId of only ? [only] : await listStagedIds()) {
    if (known.has(stagingId)) continue
    summary.scanned++
    if (getRecordingOwnerId(db, stagingId)) {
      summary.alreadyPresent++
      continue
    }
    const file = await readFile(stagingId)
    if (!file) summary.parseErrors++
    if (!file || (file.userId && file.userId !== userId)) continue
    try {
      restoreRow(db, userId, file)
      summary.restored++
    } catch (error) {
      log.warn(`${stagingId} could not be listed again:`, errorMessage(error))
      summary.insertErrors++
    }
  }
  if (summary.restored > 0) emitLocalRecordingsChanged()
  return summary
}

function readFile(stagingId: StagingId): Promise<StagingTranscript | null> {
  return readStagingFile(join(getOwnFolder('offline-staging'), `${stagingId}.json`), stagingId).catch(() => null)
}

function restoreRow(db: Db, userId: UserId, file: StagingTranscript): void {
  const { clientStagingId, durationSeconds = 0, language, sttModelId = '', surface, sourceFilename, trashedAt } = file
  const sentMark = readSentMark(clientStagingId)
  const id = sentMark ?? randomUUID()
  const located = {
    user_id: userId,
    client_staging_id: clientStagingId,
    staging_json_path: getStagingPath(clientStagingId, '.json'),
    staging_audio_path: null,
  }
  const endedAt = findDate(located.staging_json_path, findStagingMedia(db, located), toSurface(surface))
  // Only its film: any other media is found by its name.
  const film = readStagingScreenVideo(file)
  const filmPath = film && parseStagingPath(join(getOwnFolder('offline-staging'), film.file), clientStagingId)
  transaction(db, () => {
    enqueueSyncRow(db, {
      ...located,
      staging_audio_path: existingFile(filmPath),
      id,
      ended_at: endedAt,
      duration_seconds: durationSeconds,
      language: language || 'en',
      stt_model_id: sttModelId,
      surface: toSurface(surface),
      source_filename: sourceFilename ?? null,
      translated_to: file.translatedTo ?? null,
      sync_scope: 'local',
    })
    if (sentMark) states.markRestored(db, id)
    if (trashedAt) markLocalRowTrashed(db, userId, clientStagingId, trashedAt)
  })
}

/** Every edit writes the transcript anew, but hardly any the sound. */
function findDate(jsonPath: string, soundPath: string | null, surface: string | null): Milliseconds {
  const writtenAt = statSync(jsonPath).mtimeMs
  const sound = soundPath && statSync(soundPath, { throwIfNoEntry: false })
  if (!sound) return Math.floor(writtenAt)
  // The copy of an imported file can have the date of its original, which is not when it came.
  const isRecorded = surface === 'live-record' || surface === 'meeting-live'
  return Math.floor(Math.min(writtenAt, isRecorded ? sound.mtimeMs : sound.ctimeMs))
}

/** Without a row they are in the cloud, or their job or their meeting's save is still going to write one. */
function listKnownStagingIds(db: Db): Set<string> {
  const storing = listStoringJobs(db).map((job) => job.client_staging_id)
  return new Set([...listSyncedStagingIds(db), ...storing, ...listStagingIdsOfOpenSaves(db)])
}

async function listStagedIds(): Promise<StagingId[]> {
  const names = await readdir(getOwnFolder('offline-staging')).catch(() => [])
  const transcripts = names.filter((name) => name.endsWith('.json')).slice(0, MAX_FILES_PER_RUN)
  return transcripts.map((name) => asStagingId(name.slice(0, -'.json'.length)))
}
