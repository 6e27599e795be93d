/** Asked before every request that carries something of a recording made here. Much can change between two of them. */
import { readAiConsent } from '@main/database/ai-consent'
import { namesPrivateRecording } from '@main/database/cache/cached-transcripts'
import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { cloudAiDecisionForRecording } from '@main/meeting/cloud-ai'
import { getCurrentAccessToken, getCurrentUserId } from '@main/session'
import type { StagingId, UserId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { atLeast, normalizeSyncLevel, type SyncLevel } from '@shared/recordings/levels'

interface OwnedRecording {
  userId: UserId
  clientStagingId: StagingId
}

export type LeaveRefusal = 'owner_signed_out' | 'deleted' | 'trashed' | 'level' | 'cloud_ai_off' | 'no_consent'

/** `needs` is the lowest level at which this request may go out. Returns null when it may. */
export function whyMayNotLeave(db: Db, recording: OwnedRecording, needs: SyncLevel): LeaveRefusal | null {
  if (getCurrentUserId() !== recording.userId || !getCurrentAccessToken()) return 'owner_signed_out'
  const row = getSyncRowByStagingId(db, recording.userId, recording.clientStagingId)
  if (!row) return atLeast(needs, 'text') && isPrivateInCloud(db, recording) ? 'level' : 'deleted'
  if (row.trashed_at !== null) return 'trashed'
  const level = row.cloud_sync_opted_out ? 'local' : normalizeSyncLevel(row.sync_scope, 'local')
  return atLeast(level, needs) ? null : 'level'
}

/** What has arrived has no row any more, and may have been made private since. */
function isPrivateInCloud(db: Db, { userId, clientStagingId }: OwnedRecording): boolean {
  const transcriptId = findSyncedTranscriptIdForStagingId(db, userId, clientStagingId)
  return transcriptId !== null && namesPrivateRecording(db, userId, [transcriptId])
}

/** The person's own request for this recording overrides the setting and the level `local`, but never the consent. */
export function whyMayNotGoToCloudAi(db: Db, recording: OwnedRecording, explicitOptIn: boolean): LeaveRefusal | null {
  const { userId, clientStagingId } = recording
  const transcriptId = localStagingIdOf(clientStagingId)
  const refusal = whyMayNotLeave(db, recording, explicitOptIn ? 'local' : 'text')
  // The setting is that of whoever is signed in.
  if (refusal === 'owner_signed_out') return refusal
  if (!cloudAiDecisionForRecording(db, { transcriptId }, { userId, explicitOptIn }).allowed) return 'cloud_ai_off'
  return refusal ?? (readAiConsent(db, userId) === 'granted' ? null : 'no_consent')
}

/**
 * Whether the cloud may listen to a recording again. A recording without a row is in the cloud already. `isWish`: the
 * person asked for this very one, which overrides the level `local`.
 */
export function whyMayNotBeHeardInCloud(db: Db, recording: OwnedRecording, isWish: boolean): LeaveRefusal | null {
  const refusal = whyMayNotLeave(db, recording, isWish ? 'local' : 'text')
  if (refusal && refusal !== 'deleted') return refusal
  return readAiConsent(db, recording.userId) === 'granted' ? null : 'no_consent'
}
