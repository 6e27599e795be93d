/** Diagnostic events. Some are the only record that a push to the cloud is done, so the table is never pruned. */

import { randomBytes, randomUUID } from 'node:crypto'
import type { UserId } from '@shared/ids'
import { parseJson } from '@shared/json'
import { insertRow } from './rows'
import { type Db, selectValues } from './statements'

export interface SystemEvent {
  /** Of the row's id, for the areas whose rows can be told by it. */
  prefix?: string
  eventType: string
  source: string
  severity: 'info' | 'warning' | 'error'
  payload: object
  userId: UserId | null
}

export function recordSystemEvent(db: Db, event: SystemEvent): void {
  const { prefix } = event
  insertRow(db, 'system_events', {
    id: prefix ? `${prefix}-${Date.now().toString(36)}-${randomBytes(4).toString('hex')}` : randomUUID(),
    event_type: event.eventType,
    source: event.source,
    severity: event.severity,
    payload_json: JSON.stringify(event.payload),
    user_id: event.userId,
    created_at: Date.now(),
  })
}

/** Of the user's events of one type and those that belong to nobody, oldest first. */
export function listSystemEventPayloads(db: Db, userId: UserId, eventType: string): unknown[] {
  const sql = `
    SELECT payload_json FROM system_events
    WHERE event_type = ? AND (user_id = ? OR user_id IS NULL) ORDER BY created_at, rowid`
  return selectValues<string>(db, sql, eventType, userId).map(parseJson)
}
