/** Which collections a recording is filed in while the cloud does not know it yet. */

import type { LocalMembershipRow } from '@bridge/namespaces/local-collections'
import type { StagingId, UserId } from '@shared/ids'
import { type Db, execute, selectAll } from '../statements'
import { findSyncedTranscriptIdForStagingId } from './audio-paths'

const MAX_ID_LENGTH = 200

/** Returns how many were newly filed. Ids that are blank or far too long are left out. */
export function addLocalCollectionMembers(
  db: Db,
  userId: UserId,
  collectionId: string,
  stagingIds: StagingId[],
  now = Date.now(),
): number {
  if (!isId(collectionId)) return 0
  const sql = `
    INSERT OR IGNORE INTO local_collection_members (user_id, project_id, client_staging_id, added_at)
    SELECT ?, ?, value, ? FROM json_each(?)`
  return execute(db, sql, userId, collectionId, now, JSON.stringify(stagingIds.filter(isId)))
}

export function listLocalCollectionMembers(db: Db, userId: UserId): LocalMembershipRow[] {
  const sql = `
    SELECT project_id, client_staging_id, added_at, state AS sync_state, server_media_id,
      coalesce(cloud_sync_opted_out, 0) AS kept_on_device, trashed_at IS NOT NULL AS in_trash
    FROM local_collection_members LEFT JOIN offline_pending_sync USING (user_id, client_staging_id)
    WHERE user_id = ? ORDER BY added_at, local_collection_members.rowid`
  return selectAll<Omit<LocalMembershipRow, 'server_transcript_id'>>(db, sql, userId).map((row) => ({
    ...row,
    server_transcript_id: row.sync_state ? null : findSyncedTranscriptIdForStagingId(db, userId, row.client_staging_id),
  }))
}

export function removeLocalCollectionMembers(
  db: Db,
  userId: UserId,
  collectionId: string,
  stagingIds: StagingId[],
): number {
  const sql = `
    DELETE FROM local_collection_members
    WHERE user_id = ? AND project_id = ? AND client_staging_id IN (SELECT value FROM json_each(?))`
  return execute(db, sql, userId, collectionId, JSON.stringify(stagingIds))
}

/** Removes the memberships of collections that are gone. One added after `listedAt` may be of a newer collection. */
export function reconcileLocalCollectionMembers(
  db: Db,
  userId: UserId,
  existingCollectionIds: string[],
  listedAt: number,
): number {
  const sql = `
    DELETE FROM local_collection_members
    WHERE user_id = ? AND added_at < ? AND project_id NOT IN (SELECT value FROM json_each(?))`
  return execute(db, sql, userId, listedAt, JSON.stringify(existingCollectionIds))
}

function isId(id: unknown): boolean {
  return typeof id === 'string' && id.trim() !== '' && id.length <= MAX_ID_LENGTH
}
