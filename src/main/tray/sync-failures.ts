import { getDatabase } from '@main/database/connection'
import type { Db } from '@main/database/statements'
import { countTrayDotPermanentFailuresForUser } from '@main/database/sync/cloud-sync-queue'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { SECOND } from '@shared/time/durations'

const log = createLogger('Main')

/** Lets the database and the sign-in settle. */
const FIRST_POLL_MS = 3 * SECOND
const POLL_INTERVAL_MS = 10 * SECOND

/** Reports, again and again, how many of the user's sync jobs have failed for good. Returns its stop. */
export function startSyncFailurePolling(report: (count: number) => void): () => void {
  const poll = () => {
    timer = setTimeout(poll, POLL_INTERVAL_MS).unref()
    const count = pollSyncFailureCount()
    if (count !== null) report(count)
  }
  let timer = setTimeout(poll, FIRST_POLL_MS).unref()
  return () => clearTimeout(timer)
}

/** Null when the count cannot be read. */
function pollSyncFailureCount(): number | null {
  const userId = getCurrentUserId()
  if (!userId) return 0
  let db: Db | undefined
  try {
    db = getDatabase()
    return countTrayDotPermanentFailuresForUser(db, userId)
  } catch (error) {
    log.warn(`sync-failure poll${db ? ' query failed' : ': DB not ready'} (non-fatal):`, error)
    return null
  }
}
