import { findSyncedTranscriptIdForStagingId } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId, isCloudBound, isTrashedSyncRow } from '@main/database/sync/pending-sync'
import type { StagingId, UserId } from '@shared/ids'

export type SyncStage =
  | 'under-way'
  /** The words are in the cloud. Its sound may still have to follow. */
  | 'arrived'
  /** The person has trashed or deleted it, or keeps it on this computer. */
  | 'withdrawn'

export function findSyncStage(db: Db, userId: UserId, stagingId: StagingId): SyncStage {
  const row = getSyncRowByStagingId(db, userId, stagingId)
  if (!row) return findSyncedTranscriptIdForStagingId(db, userId, stagingId) ? 'arrived' : 'withdrawn'
  if (row.state === 'synced' && row.server_transcript_id) return 'arrived'
  return isTrashedSyncRow(row) || !isCloudBound(row) ? 'withdrawn' : 'under-way'
}
