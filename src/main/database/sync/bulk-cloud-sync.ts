/** The recordings that the person has sent to the cloud together. All of a user's items belong to one run. */
import { randomUUID } from 'node:crypto'
import type { CloudSyncLevel } from '@bridge/namespaces/offline/cloud-requests'
import type { BulkCloudSyncSnapshot } from '@bridge/namespaces/offline/sync'
import type { StagingId, UserId } from '@shared/ids'
import { replacing } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'

/**
 * Each query that asks for unfinished rows shares this text. It has to begin with the bare column
 * name, because the upsert below puts the table name and a dot in front of it. `NOT` before it
 * negates the whole list.
 */
const IS_OPEN = "state IN ('queued', 'paused', 'running')"

/**
 * One row for each recording of a user: adding a recording again reuses its row. The fields carry
 * the column names because `SELECT *` returns them unchanged.
 */
export interface BulkItem {
  user_id: UserId
  client_staging_id: StagingId
  batch_id: string
  level: CloudSyncLevel
  state: 'queued' | 'paused' | 'running' | 'done' | 'failed' | 'skipped' | 'cancelled'
  name: string | null
  /** Why it failed or was skipped. */
  error_text: string | null
  /** It is `done`, but its sound has still to follow. */
  media_pending: 0 | 1
  /**
   * The place in the line rather than an exact time: items added together get successive
   * milliseconds, and a retry moves it.
   */
  queued_at: number
  started_at: number | null
  finished_at: number | null
}

/**
 * The SQL in `enqueueBulkItems` reads these properties by name out of JSON, so a renamed one must
 * be renamed there too.
 */
export interface NewBulkItem {
  clientStagingId: StagingId
  name: string | null
}

/**
 * `cancelled` is left out because only `cancelBulk` sets it.
 */
type FinishedState = Extract<BulkItem['state'], 'done' | 'failed' | 'skipped'>

/** They join the run that is under way, and start one when there is none. Returns how many were not in it yet. */
export function enqueueBulkItems(db: Db, userId: UserId, items: NewBulkItem[], level: CloudSyncLevel): number {
  // Finding the run, clearing the old one and inserting belong together: if the insert throws, the
  // cleared rows are back.
  return transaction(db, () => {
    // `isPaused` is 1 as soon as one open row is paused, so with one running and two paused rows
    // the new items wait as well.
    const present = selectRow<Pick<BulkItem, 'batch_id'> & { isPaused: 0 | 1 }>(
      db,
      `SELECT batch_id, max(state = 'paused') AS isPaused FROM bulk_cloud_sync_items
       WHERE user_id = ? AND ${IS_OPEN} GROUP BY batch_id`,
      userId,
    )
    // Rows of an ended run would otherwise count in the new one's totals. While a run is open its
    // finished rows stay, and so all rows of a user share one `batch_id`.
    if (!present) clearFinishedBulk(db, userId)
    const shared = {
      batch_id: present?.batch_id ?? randomUUID(),
      state: present?.isPaused ? 'paused' : 'queued',
      level,
    }
    // One statement: a thousand of them would hold up everything else.
    const sql = `
      INSERT INTO bulk_cloud_sync_items (user_id, client_staging_id, name, queued_at, batch_id, state, level)
      SELECT @userId, value ->> 'clientStagingId', value ->> 'name', @now + key, @batch_id, @state, @level
      FROM json_each(@items) WHERE true
      ON CONFLICT (user_id, client_staging_id) ${replacing('name', 'queued_at', 'batch_id', 'state', 'level')},
        error_text = NULL, media_pending = 0, started_at = NULL, finished_at = NULL
      WHERE NOT bulk_cloud_sync_items.${IS_OPEN}`
    // `key` is the index in the array: three items added at 1000 get 1000, 1001 and 1002. A row
    // that is still open keeps its level and place and is not counted, so an id given twice counts
    // once. A finished one starts afresh. `WHERE true` keeps SQLite from reading `ON CONFLICT` as
    // part of a join.
    return execute(db, sql, { userId, now: Date.now(), items: JSON.stringify(items), ...shared })
  })
}

export function listBulkItems(db: Db, userId: UserId): BulkItem[] {
  return selectAll(db, 'SELECT * FROM bulk_cloud_sync_items WHERE user_id = ? ORDER BY queued_at', userId)
}

export function getRunningItem(db: Db, userId: UserId): BulkItem | null {
  return selectRow(db, "SELECT * FROM bulk_cloud_sync_items WHERE user_id = ? AND state = 'running'", userId)
}

/**
 * Paused rows are passed over, which is how a pause holds the run. Two calls can give out the same
 * `queued_at`, and then `rowid` decides.
 */
export function getNextQueuedItem(db: Db, userId: UserId): BulkItem | null {
  const sql = `
    SELECT * FROM bulk_cloud_sync_items WHERE user_id = ? AND state = 'queued' ORDER BY queued_at, rowid LIMIT 1`
  return selectRow(db, sql, userId)
}

export function listOpenBulkIds(db: Db, userId: UserId): Set<StagingId> {
  const sql = `SELECT client_staging_id FROM bulk_cloud_sync_items WHERE user_id = ? AND ${IS_OPEN}`
  return new Set(selectValues<StagingId>(db, sql, userId))
}

export function hasOpenBulkItem(db: Db, userId: UserId, stagingId: StagingId): boolean {
  const sql = `SELECT 1 FROM bulk_cloud_sync_items WHERE user_id = ? AND client_staging_id = ? AND ${IS_OPEN}`
  return selectValue(db, sql, userId, stagingId) !== null
}

/**
 * Claims the item. False means that it was paused, cancelled or removed since it was picked.
 * `name` replaces the stored one, even with null.
 */
export function markBulkRunning(db: Db, userId: UserId, stagingId: StagingId, name: string | null): boolean {
  const sql = `
    UPDATE bulk_cloud_sync_items SET state = 'running', started_at = ?, name = ?
    WHERE user_id = ? AND client_staging_id = ? AND state = 'queued'`
  return execute(db, sql, Date.now(), name, userId, stagingId) > 0
}

/**
 * Takes any open row, so a queued one can be skipped without having run. A row that is already
 * finished or cancelled keeps its state, and the result is false.
 */
export function markBulkFinished(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  state: FinishedState,
  { errorText = null, mediaPending = 0 }: { errorText?: string | null; mediaPending?: 0 | 1 } = {},
): boolean {
  const sql = `
    UPDATE bulk_cloud_sync_items SET state = ?, error_text = ?, media_pending = ?, finished_at = ?
    WHERE user_id = ? AND client_staging_id = ? AND ${IS_OPEN}`
  return execute(db, sql, state, errorText, mediaPending, Date.now(), userId, stagingId) > 0
}

/** The recording that is being sent goes on to its end. */
export function pauseBulk(db: Db, userId: UserId): number {
  return changeState(db, userId, 'queued', 'paused')
}

export function resumeBulk(db: Db, userId: UserId): number {
  return changeState(db, userId, 'paused', 'queued')
}

/**
 * A running item is not touched and still ends through `markBulkFinished`.
 */
export function cancelBulk(db: Db, userId: UserId): number {
  const sql = `
    UPDATE bulk_cloud_sync_items SET state = 'cancelled', finished_at = ?
    WHERE user_id = ? AND state IN ('queued', 'paused')`
  return execute(db, sql, Date.now(), userId)
}

/** They go to the end of the line, in their old order. */
export function retryFailedBulk(db: Db, userId: UserId): number {
  // All failed rows move by the same distance: with 100 and 105 at the time 900 they become 900
  // and 905.
  const sql = `
    UPDATE bulk_cloud_sync_items
    SET state = 'queued', error_text = NULL, started_at = NULL, finished_at = NULL, queued_at = queued_at + @now - (
      SELECT min(queued_at) FROM bulk_cloud_sync_items WHERE user_id = @userId AND state = 'failed'
    )
    WHERE user_id = @userId AND state = 'failed'`
  return execute(db, sql, { userId, now: Date.now() })
}

/**
 * Cancelled rows go too, and so do `done` rows whose `media_pending` is still 1.
 */
export function clearFinishedBulk(db: Db, userId: UserId): number {
  return execute(db, `DELETE FROM bulk_cloud_sync_items WHERE user_id = ? AND NOT ${IS_OPEN}`, userId)
}

/** Null without a run. Its times are those of the rows, so a run that ended before a restart does not look new. */
export function getBulkSnapshot(db: Db, userId: UserId): BulkCloudSyncSnapshot | null {
  // The word becomes both the compared text and the column's alias, so it must be a plain word
  // that matches a key of the snapshot.
  const countOf = (state: string) => `count(*) FILTER (WHERE state = '${state}') AS ${state}`
  // For `updatedAt` the inner `max` picks the latest time within a row, the outer one the latest
  // of all rows. A null would make the inner one null, hence the zeros: queued at 100, started at
  // 250 and unfinished gives 250.
  const counts = selectRow<Omit<BulkCloudSyncSnapshot, 'paused' | 'running'> & { paused: number }>(
    db,
    `SELECT batch_id AS batchId, count(*) AS total, ${countOf('done')}, ${countOf('failed')}, ${countOf('skipped')},
            ${countOf('cancelled')}, ${countOf('paused')},
            count(*) FILTER (WHERE state IN ('queued', 'paused')) AS waiting,
            total(media_pending) AS mediaPending,
            max(max(queued_at, coalesce(started_at, 0), coalesce(finished_at, 0))) AS updatedAt
     FROM bulk_cloud_sync_items WHERE user_id = ?`,
    userId,
  )
  // An aggregate without `GROUP BY` returns a row even when nothing matches, so an empty run shows
  // as a total of 0.
  if (!counts?.total) return null
  const item = getRunningItem(db, userId)
  const running = item && { clientStagingId: item.client_staging_id, name: item.name }
  // `paused` turns from a count into a yes or no, and can be true while an item is still running.
  // That item is in `total` but not in `waiting`.
  return { ...counts, paused: counts.paused > 0, running }
}

/**
 * No time is changed, so a pause and a resume keep the order of the line.
 */
function changeState(db: Db, userId: UserId, from: BulkItem['state'], to: BulkItem['state']): number {
  return execute(db, 'UPDATE bulk_cloud_sync_items SET state = ? WHERE user_id = ? AND state = ?', to, userId, from)
}
