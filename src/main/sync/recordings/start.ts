/*
 * Answers two kinds of request about recordings on this computer and creates the sync service. One
 * request lists a recording here again once its cloud copy is gone: it finds the link between the
 * two, asks the cloud, and rebuilds the local entry under the staging lock. The other measures how
 * many bytes recordings would send. The handlers work from the database, the files and the cloud,
 * and do not need the service object. Only a definite 404 from the cloud leads to local changes.
 */
import { stat } from 'node:fs/promises'
import { type CloudSyncSize, cloudSyncSizes } from '@bridge/namespaces/offline/queue'
import { cloudCopy, type RestoredRecording } from '@bridge/namespaces/transcript'
import { id } from '@bridge/schemas/common'
import { CloudError, requestCloud } from '@main/cloud/client'
import { forUser } from '@main/database/for-user'
import {
  deleteLocalAudioPath,
  listLocalAudioPaths,
  stagingIdFromLocalAudioPath,
} from '@main/database/local/audio-paths'
import { carryRecordingId } from '@main/database/local/carry-recording-id'
import { carryNotes } from '@main/database/meetings/meeting-notes'
import { type Db, transaction } from '@main/database/statements'
import { deleteSyncRow, getSyncRowByStagingId, setRecordingEnd } from '@main/database/sync/pending-sync'
import { probes } from '@main/media/probe'
import { findStagingMedia } from '@main/offline/recordings/audio/find-media'
import { isVideoRecording } from '@main/offline/recordings/audio/media-type'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { findRecordingHere, type RecordingHere } from '@main/offline/recordings/here'
import { withStagingLock } from '@main/offline/recordings/staging-lock'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { asStagingId, type UserId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { lenientArray } from '@shared/schemas'
import { MINUTE, SECOND, type Seconds } from '@shared/time/durations'
import { attachedScreenVideoOf } from './legs'
import { reconcileOfflinePendingSyncFromStaging } from './reconciler'
import { separateAudioFor } from './separate-audio'
import { OfflineSyncService } from './service'

const MAX_RECORDINGS = 500

/**
 * Ids beyond the first 500 are dropped without an error, which bounds the file reads that one
 * request can cause.
 */
const stagingIds = lenientArray(id).transform((ids) => ids.slice(0, MAX_RECORDINGS).map(asStagingId))

const NOBODY: RestoredRecording = { outcome: 'no-user', stagingId: null }

/** The cloud may still be storing a recording that has just arrived. */
const MIN_POINTER_AGE_MS = MINUTE
const STATUS_TIMEOUT_MS = 15 * SECOND

/** When the film does not tell its own. */
const USUAL_BITS_PER_SECOND = 96_000

export function startOfflineSync({ recordings }: { recordings: LocalRecordings }): OfflineSyncService {
  serveLocalCopies()
  return new OfflineSyncService({ recordings })
}

export function serveLocalCopies(): void {
  serve(cloudCopy, {
    restoreLocalIfCloudGone: { args: [id], run: valueOr(NOBODY, forUser(restoreLocalCopyIfCloudGone)) },
  })
  serve(cloudSyncSizes, {
    cloudSyncSizes: {
      args: [stagingIds],
      run: okReply(
        forUser(async (db, userId, ids) => {
          // Recordings are measured one after another, and ids with no recording here are left
          // out. The reply can thus be shorter than the request, and entries are to be matched by
          // clientStagingId, not by position.
          const sizes = []
          for (const stagingId of ids) {
            const recording = findRecordingHere(db, userId, stagingId)
            if (recording) sizes.push(await measureCloudSyncSize(db, recording))
          }
          return { sizes }
        }),
      ),
    },
  })
}

/** Lists a recording here again whose copy was deleted on another device. It stays on this computer from then on. */
export async function restoreLocalCopyIfCloudGone(
  db: Db,
  userId: UserId,
  transcriptId: string,
): Promise<RestoredRecording> {
  const link = listLocalAudioPaths(db, userId).find((each) => each.server_transcript_id === transcriptId)
  const stagingId = link ? stagingIdFromLocalAudioPath(link.local_audio_path) : null
  if (!link || !stagingId) return { outcome: 'not-synced-here', stagingId: null }
  // A link made 20 seconds ago gives "unknown" without a request, since a 404 this early would not
  // prove a deletion.
  const isFresh = Date.now() - link.created_at < MIN_POINTER_AGE_MS
  const status = isFresh ? 'unknown' : await cloudTranscriptStatus(userId, transcriptId)
  // Both "present" and "unknown" leave everything here as it is, so being offline never undoes a
  // link.
  if (status !== 'gone') return { outcome: status === 'present' ? 'cloud-still-there' : 'unknown', stagingId }

  // The account's Trash may have deleted it, and its files are then about to go too.
  return withStagingLock(stagingId, async () => {
    // Something may still have had to follow to the copy.
    const row = getSyncRowByStagingId(db, userId, stagingId)
    // Only a row still tied to this transcript is removed; one with another or no cloud id stays.
    // It has to go before the reconciler runs, which would otherwise find the row of the vanished
    // copy.
    if (row?.server_transcript_id === transcriptId) deleteSyncRow(db, row.id)
    const { restored, alreadyPresent } = await reconcileOfflinePendingSyncFromStaging(db, userId, stagingId)
    // Neither restored nor already present means there is nothing to list. The link stays, so that
    // a later call can still find the recording.
    if (restored + alreadyPresent === 0) return { outcome: 'unknown', stagingId }
    // A rebuilt row gets the link's creation time as its end. A row that was already present keeps
    // its own.
    if (restored > 0) setRecordingEnd(db, userId, stagingId, link.created_at)
    // The link goes and the recording's id and notes move to the local id in one step. A failure
    // in between would otherwise leave notes under a transcript that nothing here points to.
    transaction(db, () => {
      deleteLocalAudioPath(db, userId, transcriptId)
      carryRecordingId(db, userId, [transcriptId], localStagingIdOf(stagingId))
      carryNotes(db, transcriptId, localStagingIdOf(stagingId))
    })
    // Sent after the transaction, so that listeners who read the database find the finished state.
    emitLocalRecordingsChanged()
    return { outcome: 'restored', stagingId }
  })
}

/** Only the service itself can say that a recording is gone. */
async function cloudTranscriptStatus(owner: UserId, transcriptId: string): Promise<'present' | 'gone' | 'unknown'> {
  // Encoding keeps an id with a slash or question mark inside its own path segment, so that a 404
  // is about this transcript.
  const path = `/api/v1/protected/transcripts/${encodeURIComponent(transcriptId)}` as const
  // Never rejects for a failed request: a timeout, a lost connection or any status but 404 becomes
  // "unknown".
  return requestCloud(path, { owner, timeoutMs: STATUS_TIMEOUT_MS }).then(
    () => 'present',
    (error: unknown) => (error instanceof CloudError && error.status === 404 ? 'gone' : 'unknown'),
  )
}

/** How much a recording would send at each level, for the person to choose by. */
async function measureCloudSyncSize(db: Db, row: RecordingHere): Promise<CloudSyncSize> {
  const staged = findStagingMedia(db, row)
  const recordingBytes = await sizeOf(staged)
  const size = {
    clientStagingId: row.client_staging_id,
    transcriptBytes: Math.max(1, await sizeOf(row.staging_json_path)),
    recordingBytes,
  }
  // The type is looked up only when a media file was found. Without one, recordingBytes is 0 and
  // so is the sound.
  if (!staged || !(await isVideoRecording(staged))) {
    return { ...size, audioBytes: recordingBytes, audioExact: true, hasVideo: false }
  }
  const ownAudio = (await attachedScreenVideoOf(row))?.audioPath ?? (await separateAudioFor(db, row, staged))
  if (ownAudio) return { ...size, audioBytes: await sizeOf(ownAudio), audioExact: true, hasVideo: true }
  const estimate = await estimateSoundBytes(staged, row.duration_seconds)
  return { ...size, audioBytes: Math.min(recordingBytes, estimate), audioExact: false, hasVideo: true }
}

/**
 * The film is probed for its bit rate even when the duration is known.
 */
async function estimateSoundBytes(filmPath: string, known: Seconds | null): Promise<number> {
  const film = await probes.probe(filmPath)
  const bitRate = film?.audioBitRate ?? USUAL_BITS_PER_SECOND
  // A known duration of null or 0 gives way to the film's own. With none known, a film of 300
  // seconds at 128,000 bits per second gives 4,800,000 bytes. If neither is known, the estimate is
  // 0.
  return Math.round(((known || film?.duration || 0) * bitRate) / 8)
}

async function sizeOf(path: string | null): Promise<number> {
  return path ? ((await stat(path).catch(() => null))?.size ?? 0) : 0
}
