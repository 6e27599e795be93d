import type { Db } from '@main/database/statements'
import { readSyncState, type SyncStateKey } from '@main/database/sync/sync-state'
import type { Milliseconds } from '@shared/time/durations'

/**
 * Whether nobody could have looked at what is about to be deleted after `keptMs`: the clock is wrong, or the person was
 * away all the time. It then counts as put away `now`. `key` holds when such a deletion last ran.
 */
export function wasAwayAllTheTime(db: Db, key: SyncStateKey, keptMs: Milliseconds, now: Milliseconds): boolean {
  return now - Number(readSyncState(db, key) ?? now) > keptMs
}
