/** How much of a recording is in the cloud, as the person decides it. Every change from a page comes through here. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { ScopeFlip } from '@bridge/namespaces/sync-scope'
import { notifyOutboundEnqueued } from '@main/cloud/enqueued'
import { patchCachedTranscriptSyncScope } from '@main/database/cache/cached-transcripts'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import { setChatLevel } from '@main/database/offline-first/cached-chats'
import { type Db, transaction } from '@main/database/statements'
import {
  enqueueScopeFlipBatch,
  forgetQueuedTranscript,
  listUnsentScopeFlips,
  type ScopeFlipPayload,
} from '@main/database/sync/cloud-sync-queue'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { reopenKeptLocalRowForCloudSync, setSyncScope } from '@main/database/sync/pending-sync-levels'
import { forgetTries, markMediaUploadPending, settleKeptRow } from '@main/database/sync/pending-sync-states'
import { releaseWithheldVideoLeg } from '@main/database/sync/video-legs'
import { findTranscriptMedia } from '@main/offline/recordings/audio/find-media'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { getStagingPath } from '@main/offline/recordings/staging-file'
import { stagingIdForTranscript } from '@main/offline/transcripts/resolve-id'
import type { StagingId, UserId } from '@shared/ids'
import { isRecord, parseJson } from '@shared/json'
import { isLocalOnlyTranscriptId, stagingIdOf } from '@shared/recordings/ids'
import { atLeast, normalizeSyncLevel, type SyncLevel } from '@shared/recordings/levels'
import { reopenArrivedRecording } from '../recordings/reopen-arrived'
import { SPEAKER_NAMES_PUSHED_EVENT, settledTranscriptIds } from '../recordings/speaker-names'
import { cancelVideoLegs } from '../video/queue-leg'

interface LevelChanges {
  /** Of those that go on to the cloud. */
  jobIds: string[]
  localFlipped: number
  /** How many there are neither here nor in the cloud. */
  missing: number
}

export function changeLevels(db: Db, userId: UserId, flips: ScopeFlip[]): LevelChanges {
  const { jobIds, changed } = transaction(db, () => {
    const changed = flips.flatMap((flip) => changeHere(db, userId, flip) ?? [])
    const forCloud = changed.flatMap((change) => change.forCloud ?? [])
    const jobIds = enqueueScopeFlipBatch(db, userId, forCloud)
    for (const change of changed) {
      if (!change.stagingId) continue
      if (change.sendsVideo) releaseWithheldVideoLeg(db, userId, change.stagingId)
      else if (cancelVideoLegs(db, userId, change.stagingId)) change.localFlipped = true
    }
    return { changed, jobIds }
  })
  emitLocalRecordingsChanged()
  if (jobIds.length > 0) notifyOutboundEnqueued()
  const localFlipped = changed.filter((change) => change.localFlipped).length
  return { jobIds, localFlipped, missing: flips.length - changed.length }
}

/** The changed levels that the cloud has not taken yet. */
export function listPendingFlips(db: Db, userId: UserId): ScopeFlip[] {
  return listUnsentScopeFlips(db, userId).flatMap(({ payload_json }) => {
    const flip = parseJson(payload_json)
    if (!isRecord(flip)) return []
    const payload = flip as unknown as ScopeFlipPayload
    return { ...payload, localStagingId: stagingIdForTranscript(db, userId, payload.resourceId) ?? undefined }
  })
}

interface Change {
  /** What this computer sends of it has changed. */
  localFlipped: boolean
  /** Null for what the cloud has no copy of: an id of this computer never leaves it. */
  forCloud: ScopeFlipPayload | null
  stagingId?: StagingId | null
  sendsVideo?: boolean
}

function changeHere(db: Db, userId: UserId, { localStagingId, ...flip }: ScopeFlip): Change | null {
  const { resourceId } = flip
  if (flip.resourceType === 'chat_session') {
    setChatLevel(db, userId, resourceId, normalizeSyncLevel(flip.toScope))
    return { localFlipped: false, forCloud: isLocalOnlyTranscriptId(resourceId) ? null : flip }
  }
  const level = normalizeSyncLevel(flip.toScope)
  const stagingId = localStagingId ?? stagingIdOf(resourceId) ?? stagingIdForTranscript(db, userId, resourceId)
  const row = stagingId && getSyncRowByStagingId(db, userId, stagingId)
  const transcriptId =
    row?.server_transcript_id ??
    (stagingId && findSyncedTranscriptIdForStagingId(db, userId, stagingId)) ??
    (localStagingId || isLocalOnlyTranscriptId(resourceId) ? null : resourceId)
  if (!row && !transcriptId) return null

  if (transcriptId) patchCachedTranscriptSyncScope(db, userId, transcriptId, level)
  if (!row && stagingId && transcriptId && level !== 'local') {
    reopenForRest(db, userId, { stagingId, transcriptId, level })
  }
  return {
    localFlipped: row ? changeRow(db, row, level) : false,
    forCloud: transcriptId ? { ...flip, resourceId: transcriptId } : null,
    stagingId,
    sendsVideo: atLeast(level, 'everything'),
  }
}

/**
 * It may have gone up without its sound, or without all of it, and one that was private as it arrived without its names
 * and notes. What the cloud has already is not sent again.
 */
function reopenForRest(
  db: Db,
  userId: UserId,
  { stagingId, transcriptId, level }: { stagingId: StagingId; transcriptId: string; level: SyncLevel },
): void {
  const audioPath = findTranscriptMedia(db, userId, transcriptId)
  const hasNames = settledTranscriptIds(db, userId, SPEAKER_NAMES_PUSHED_EVENT).has(transcriptId)
  if (hasNames && !(audioPath && atLeast(level, 'audio'))) return
  const stagingJsonPath = getStagingPath(stagingId, '.json')
  const recording = { userId, clientStagingId: stagingId, stagingJsonPath, audioPath, cloudTranscriptId: transcriptId }
  reopenArrivedRecording(db, recording, level)
}

function changeRow(db: Db, row: OfflineSyncRow, level: SyncLevel): boolean {
  const { id, user_id: userId, client_staging_id: stagingId } = row
  if (row.state === 'synced' && row.server_transcript_id) {
    // What is now to follow, or to be taken back, waits for no earlier failure.
    forgetTries(db, id)
    // Its words have arrived without the sound.
    if (!row.audio_media_id && atLeast(level, 'audio')) markMediaUploadPending(db, id)
  }
  if (level === 'local') {
    forgetQueuedTranscript(db, userId, stagingId)
    // An attempt that failed may have reached the cloud all the same: the sync looks for that copy.
    if (row.state === 'failed') settleKeptRow(db, id)
  }
  const isReopened = level !== 'local' && reopenKeptLocalRowForCloudSync(db, userId, stagingId, level)
  return isReopened || setSyncScope(db, userId, stagingId, level)
}
