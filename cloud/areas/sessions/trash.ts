/** The Trash of an account. What has waited there for a month is deleted for good. */
import { getServiceValue, setServiceValue } from '@cloud/store/service-values'
import type { Store } from '@cloud/store/store'
import { TRASH_RETENTION_DAYS } from '@shared/cloud/sessions'
import { DAY, HOUR } from '@shared/time/durations'

const KEPT_MS = TRASH_RETENTION_DAYS * DAY
const INTERVAL_MS = 6 * HOUR
/** A longer one does not count: the service was away for a while, or the clock has jumped. Nothing may go for either. */
const LONGEST_STEP_MS = 7 * DAY
/** What came due while the service was away, or since the backup that was brought back, can still be restored. */
const LAST_CHANCE_MS = INTERVAL_MS

/** False when the user has no such session. */
export function setSessionTrashed(store: Store, userId: string, id: string, isTrashed: boolean): boolean {
  const sql = `
    UPDATE work_sessions SET deleted_at = iif(:isTrashed, coalesce(deleted_at, now()), NULL),
                             trashed_ms = iif(:isTrashed, trashed_ms, NULL)
    WHERE user_id = :userId AND id = :id`
  return store.run(sql, { isTrashed: Number(isTrashed), userId, id }) > 0
}

/** From now on, until the returned function is called. `onDeleted` removes the files of what was deleted. */
export function keepEmptyingTrash(
  store: Store,
  deleteExpired: () => number,
  onDeleted: () => Promise<void>,
): () => void {
  async function empty() {
    try {
      if (emptyTrash(store, deleteExpired) > 0) await onDeleted()
    } catch (error) {
      console.warn('[Cloud] the Trash could not be emptied:', error)
    }
  }
  void empty()
  const timer = setInterval(empty, INTERVAL_MS).unref()
  return () => clearInterval(timer)
}

/**
 * The time that a recording has been in the Trash is added up from call to call: the clock may have been wrong when it was
 * moved there. `deleteExpired` is for what goes by the date alone: it is not called when the clock may just have jumped.
 * Returns how much was deleted.
 */
export function emptyTrash(store: Store, deleteExpired = () => 0): number {
  return store.transaction(() => {
    const now = store.now()
    const elapsed = now - (lastCountOf(store) ?? now)
    const step = elapsed < 0 || elapsed > LONGEST_STEP_MS ? 0 : elapsed
    setServiceValue(store, 'trash_counted_at', String(now))
    // What came since the last call starts from here. No call both finds a recording due and deletes it.
    store.run(
      `UPDATE work_sessions
       SET trashed_ms = iif(trashed_ms < :kept, min(trashed_ms + :step, :kept), coalesce(trashed_ms + :step, 0))
       WHERE deleted_at IS NOT NULL`,
      { kept: KEPT_MS, step },
    )
    store.run(
      `INSERT OR REPLACE INTO emptied_recordings (user_id, transcript_id)
       SELECT user_id, transcripts.id FROM work_sessions AS session JOIN transcripts ON session_id = session.id
       WHERE trashed_ms >= ?`,
      KEPT_MS + LAST_CHANCE_MS,
    )
    const expired = step === elapsed ? deleteExpired() : 0
    return expired + store.run('DELETE FROM work_sessions WHERE trashed_ms >= ?', KEPT_MS + LAST_CHANCE_MS)
  })
}

/** When a recording in the Trash goes, at the earliest. */
export function endOfTrashTime(store: Store, trashedMs: number | null): string {
  const countedAt = trashedMs === null ? store.now() : (lastCountOf(store) ?? store.now())
  return new Date(countedAt + KEPT_MS - (trashedMs ?? 0)).toISOString()
}

/** The transcripts that the user's Trash has deleted for good after that one, or all when it is not known here. */
export function listEmptied(store: Store, userId: string, after: string | undefined): string[] {
  const sql = `
    SELECT transcript_id AS id FROM emptied_recordings
    WHERE user_id = :userId AND number > coalesce(
      (SELECT number FROM emptied_recordings WHERE user_id = :userId AND transcript_id = :after), 0)
    ORDER BY number`
  return store.all<{ id: string }>(sql, { userId, after: after ?? null }).map(({ id }) => id)
}

function lastCountOf(store: Store): number | undefined {
  const value = getServiceValue(store, 'trash_counted_at')
  return value === undefined ? undefined : Number(value)
}
