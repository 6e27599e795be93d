import type { ResolvedTranscriptId } from '@bridge/namespaces/transcript'
import { findCachedTranscriptIdByMediaId, getCachedTranscript } from '@main/database/cache/cached-transcripts'
import {
  findSyncedTranscriptIdForStagingId,
  getLocalAudioPath,
  stagingIdFromLocalAudioPath,
} from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { findRecordingHere } from '@main/offline/recordings/here'
import { asStagingId, type StagingId, type UserId } from '@shared/ids'
import { stagingIdOf } from '@shared/recordings/ids'

export const UNKNOWN_ID: ResolvedTranscriptId = { kind: 'unknown', transcriptId: null, stagingId: null }

/** What an id that a page was asked to open stands for. A look-up that fails is only skipped. */
export function resolveTranscriptId(db: Db, userId: UserId, id: string): ResolvedTranscriptId {
  if (orNull(() => getLocalAudioPath(db, userId, id)) || orNull(() => getCachedTranscript(db, userId, id))) {
    return { kind: 'transcript', transcriptId: id, stagingId: null }
  }
  const ofMedia = orNull(() => findCachedTranscriptIdByMediaId(db, userId, id))
  if (ofMedia) return { kind: 'media', transcriptId: ofMedia, stagingId: null }
  const stagingId = stagingIdOf(id) ?? asStagingId(id)
  const synced = orNull(() => findSyncedTranscriptIdForStagingId(db, userId, stagingId))
  if (synced) return { kind: 'staging', transcriptId: synced, stagingId }
  const row = orNull(() => getSyncRowByStagingId(db, userId, stagingId))
  return row ? { kind: 'staging', transcriptId: row.server_transcript_id, stagingId } : UNKNOWN_ID
}

/** The user's recording on this computer behind a local id or a cloud transcript's id. */
export function stagingIdForTranscript(db: Db, userId: UserId, id: string): StagingId | null {
  const stagingId = stagingIdOf(id)
  if (stagingId) return findRecordingHere(db, userId, stagingId) && stagingId
  return stagingIdFromLocalAudioPath(getLocalAudioPath(db, userId, id) ?? '')
}

function orNull<Value>(lookUp: () => Value | null): Value | null {
  try {
    return lookUp()
  } catch {
    return null
  }
}
