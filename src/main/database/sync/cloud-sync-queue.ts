import type { UserId } from '@shared/ids'
import { type Db, selectValue } from '../statements'

/** Sync jobs that were given up. One that only tried to keep something private is no reason for alarm. */
export function countTrayDotPermanentFailuresForUser(db: Db, userId: UserId): number {
  const sql = `
    SELECT count(*) FROM cloud_sync_queue
    WHERE user_id = ? AND state = 'permanent_failure' AND NOT (
      type = 'scope_flip' AND json_valid(payload_json) AND coalesce(payload_json ->> 'toScope', '') IN ('private', 'local')
    )`
  return selectValue(db, sql, userId) ?? 0
}
