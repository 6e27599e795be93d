/**
 * The person's changes of chats, prompts and folders, on their way to the cloud. Only these functions change an
 * operation's `status`.
 */
import { randomUUID } from 'node:crypto'
import type { OutboundCounts, OutboundEntityType, OutboundOpType } from '@bridge/namespaces/offline/outbound'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { isDue } from '../retry-time'
import { insertRow } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'

export type { OutboundCounts, OutboundEntityType, OutboundOpType }

export interface OutboundOperation {
  id: string
  user_id: UserId
  entity_type: OutboundEntityType
  entity_id: string
  op_type: OutboundOpType
  payload: string
  status: keyof OutboundCounts
  retries: number
  sent_at: number | null
  next_retry_at: number | null
  last_error: string | null
  created_at: number
}

type NewOperation = Pick<OutboundOperation, 'entity_type' | 'entity_id' | 'op_type'> & { payload: unknown }

const BUDGET_EXHAUSTED = 'budget_exhausted_after_'
/** Unlike what the cloud refused. */
const IS_GIVEN_UP = `status = 'failed' AND last_error LIKE '${BUDGET_EXHAUSTED}%'`

const CACHED = {
  ai_chat_session: 'updated_at AS time FROM cached_ai_chat_sessions',
  ai_chat_message: 'created_at AS time FROM cached_ai_chat_messages',
  prompt: 'updated_at AS time FROM cached_prompts',
  folder: 'updated_at AS time FROM cached_folders',
} as const satisfies Record<OutboundEntityType, string>

export function enqueue(
  db: Db,
  userId: UserId,
  { payload, ...operation }: NewOperation,
  changedAt = timeOfChange(db, operation),
): string {
  const id = randomUUID()
  const row = { id, user_id: userId, ...operation, payload: JSON.stringify(payload ?? {}), status: 'pending' }
  insertRow(db, 'outbound_operation_queue', { ...row, created_at: changedAt })
  return id
}

/**
 * Never before the version that it replaces, even where the clock is slow or has gone back: of two changes the cloud keeps
 * the later one.
 */
function timeOfChange(db: Db, { entity_type, entity_id }: Pick<NewOperation, 'entity_type' | 'entity_id'>): number {
  const sql = `
    SELECT max(time) FROM (
      SELECT ${CACHED[entity_type]} WHERE id = @entity_id
      UNION ALL SELECT created_at FROM outbound_operation_queue
        WHERE entity_type = @entity_type AND entity_id = @entity_id
    )`
  return Math.max(Date.now(), selectValue<number>(db, sql, { entity_type, entity_id }) ?? 0)
}

/** The change and its operation are stored together or not at all. `change` returns false when it may not be made. */
export function applyLocalMutationAndEnqueue(
  db: Db,
  userId: UserId,
  operation: NewOperation,
  change: () => boolean,
): string {
  return transaction(db, () => {
    const changedAt = timeOfChange(db, operation)
    if (!change()) throw new AppError('NOT_FOUND', 'Somebody else has something with this id')
    return enqueue(db, userId, operation, changedAt)
  })
}

/** The changes that are due, oldest first. One waits for an earlier one of the same thing, which would undo it. */
export function listPendingForUser(db: Db, userId: UserId): OutboundOperation[] {
  const sql = `
    SELECT * FROM outbound_operation_queue AS due
    WHERE user_id = @userId AND status = 'pending' AND ${isDue('next_retry_at')} AND NOT EXISTS (
      SELECT 1 FROM outbound_operation_queue AS earlier
      WHERE user_id = @userId AND earlier.rowid < due.rowid
        AND earlier.entity_type = due.entity_type AND earlier.entity_id = due.entity_id
        AND (status = 'sending' OR (status = 'pending' AND NOT (${isDue('earlier.next_retry_at')})))
    )
    ORDER BY rowid`
  return selectAll(db, sql, { userId, now: Date.now() })
}

export function markSending(db: Db, id: string): boolean {
  const sql = "UPDATE outbound_operation_queue SET status = 'sending', sent_at = ? WHERE id = ? AND status = 'pending'"
  return execute(db, sql, Date.now(), id) > 0
}

/** A change's words stay only in the cache. An earlier one of the same thing that was given up has no use any more. */
export function markDone(db: Db, userId: UserId, id: string): void {
  transaction(db, () => {
    const sql = `
      UPDATE outbound_operation_queue SET status = 'done', payload = '{}', last_error = NULL, next_retry_at = NULL
      WHERE id = ? AND user_id = ? RETURNING rowid AS place, entity_type, entity_id`
    const done = selectRow<{ place: number; entity_type: string; entity_id: string }>(db, sql, id, userId)
    const replaced = `
      DELETE FROM outbound_operation_queue
      WHERE status = 'failed' AND rowid < @place AND user_id = @userId
        AND entity_type = @entity_type AND entity_id = @entity_id`
    if (done) execute(db, replaced, { ...done, userId })
  })
}

export function markFailed(db: Db, userId: UserId, id: string, error: string): void {
  const sql = "UPDATE outbound_operation_queue SET status = 'failed', last_error = ? WHERE id = ? AND user_id = ?"
  execute(db, sql, error, id, userId)
}

export function scheduleRetry(db: Db, id: string, error: string, nextRetryAt: number): void {
  const sql = `
    UPDATE outbound_operation_queue
    SET status = 'pending', retries = retries + 1, last_error = ?, next_retry_at = ?
    WHERE id = ? AND status = 'sending'`
  execute(db, sql, error, nextRetryAt, id)
}

/** Puts operations back that could not be tried: nothing is counted. */
export function releaseSending(db: Db, ids: string[]): void {
  const sql = `
    UPDATE outbound_operation_queue SET status = 'pending', sent_at = NULL
    WHERE status = 'sending' AND id IN (SELECT value FROM json_each(?))`
  execute(db, sql, JSON.stringify(ids))
}

/**
 * To be called before the first pass of a process. What an outage had made the last one give up is tried again too, or
 * the cloud would never learn of it. What was done is of no use any more.
 */
export function recoverOrphanedSending(db: Db): number {
  const givenUp = `
    UPDATE outbound_operation_queue SET status = 'pending', retries = 0, next_retry_at = NULL
    WHERE ${IS_GIVEN_UP}`
  execute(db, givenUp)
  execute(db, "DELETE FROM outbound_operation_queue WHERE status = 'done'")
  return execute(db, "UPDATE outbound_operation_queue SET status = 'pending' WHERE status = 'sending'")
}

export function countByStatusForUser(db: Db, userId: UserId): OutboundCounts {
  const sql = 'SELECT status, count(*) AS count FROM outbound_operation_queue WHERE user_id = ? GROUP BY status'
  const rows = selectAll<{ status: keyof OutboundCounts; count: number }>(db, sql, userId)
  return {
    pending: 0,
    sending: 0,
    done: 0,
    failed: 0,
    ...Object.fromEntries(rows.map((row) => [row.status, row.count])),
  }
}

/** Leaves out pulled items with a change that is still to go up: the pull would undo it. */
export function withoutUnsentChanges<Item extends { id: string }>(
  db: Db,
  userId: UserId,
  entityType: OutboundEntityType,
  pulled: Item[],
): Item[] {
  const sql = `
    SELECT entity_id FROM outbound_operation_queue
    WHERE user_id = ? AND entity_type = ? AND (status IN ('pending', 'sending') OR ${IS_GIVEN_UP})`
  const unsent = new Set(selectValues<string>(db, sql, userId, entityType))
  return pulled.filter(({ id }) => !unsent.has(id))
}
