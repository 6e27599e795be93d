/** Which collections a recording is filed in while the cloud does not know it yet. */

import type { LocalMembershipRow } from '@bridge/namespaces/local-collections'
import type { StagingId, UserId } from '@shared/ids'
import { type Db, execute, selectAll, selectValues } from '../statements'
import { findSyncedTranscriptIdForStagingId } from './audio-paths'

const MAX_ID_LENGTH = 200

/**
 * Returns how many were newly filed. Ids that are blank or far too long are left out, and with `unlessLeft` recordings that
 * the person has taken out of it.
 */
export function addLocalCollectionMembers(
  db: Db,
  userId: UserId,
  collectionId: string,
  stagingIds: StagingId[],
  { now = Date.now(), unlessLeft = false } = {},
): number {
  if (!isId(collectionId)) return 0
  const sql = `
    INSERT INTO local_collection_members (user_id, project_id, client_staging_id, added_at)
    SELECT ?, ?, value, ? FROM json_each(?) WHERE true
    ON CONFLICT DO UPDATE SET added_at = excluded.added_at, removed_at = NULL WHERE removed_at IS NOT NULL AND ?`
  return execute(db, sql, userId, collectionId, now, JSON.stringify(stagingIds.filter(isId)), Number(!unlessLeft))
}

export function listLocalCollectionMembers(db: Db, userId: UserId): LocalMembershipRow[] {
  const sql = `
    SELECT project_id, client_staging_id, added_at, state AS sync_state, server_media_id,
      coalesce(cloud_sync_opted_out, 0) AS kept_on_device, trashed_at IS NOT NULL AS in_trash
    FROM local_collection_members LEFT JOIN offline_pending_sync USING (user_id, client_staging_id)
    WHERE user_id = ? AND removed_at IS NULL ORDER BY added_at, local_collection_members.rowid`
  return selectAll<Omit<LocalMembershipRow, 'server_transcript_id'>>(db, sql, userId).map((row) => ({
    ...row,
    server_transcript_id: row.sync_state ? null : findSyncedTranscriptIdForStagingId(db, userId, row.client_staging_id),
  }))
}

/** It is remembered of recordings that are only here, so that no rule files them there again. The account remembers its own. */
export function removeLocalCollectionMembers(
  db: Db,
  userId: UserId,
  collectionId: string,
  stagingIds: StagingId[],
  isUndo = false,
): number {
  const chosen = `
    user_id = ? AND project_id = ? AND client_staging_id IN (SELECT value FROM json_each(?)) AND removed_at IS NULL`
  const remember = `
    UPDATE local_collection_members AS member SET removed_at = ?
    WHERE ${chosen} AND EXISTS (
      SELECT 1 FROM offline_pending_sync AS recording
      WHERE recording.user_id = member.user_id AND recording.client_staging_id = member.client_staging_id
        AND (state <> 'synced' OR cloud_sync_opted_out = 1)
    )`
  const values = [userId, collectionId, JSON.stringify(stagingIds)]
  const remembered = isUndo ? 0 : execute(db, remember, Date.now(), ...values)
  return remembered + execute(db, `DELETE FROM local_collection_members WHERE ${chosen}`, ...values)
}

/** The collections that the recording was taken out of. */
export function listFormerCollections(db: Db, userId: UserId, stagingId: StagingId): string[] {
  const sql = `
    SELECT project_id FROM local_collection_members
    WHERE user_id = ? AND client_staging_id = ? AND removed_at IS NOT NULL`
  return selectValues(db, sql, userId, stagingId)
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
