/**
 * Checks a database that is too large to be checked at start. No query reports a damaged index: it only returns
 * fewer rows. The check runs in a child process, which unlike a thread can be ended in the middle of a statement.
 */
import { runInBackground } from '@main/background'
import { getDatabase, isDatabaseUnavailable } from '@main/database/connection'
import { isCheckedAtStart } from '@main/database/recovery/check'
import { markDamaged } from '@main/database/recovery/damage'
import { readSyncState, writeSyncState } from '@main/database/sync/sync-state'
import { startWorker } from '@node/processes/worker'
import { DAY, SECOND } from '@shared/time/durations'
import { databaseCheckWorker } from './database-check-protocol'

/** The first window loads before the check competes with it for the disk. */
const START_DELAY_MS = 5 * SECOND
const CHECK_INTERVAL_MS = DAY

export function startDatabaseCheck(): () => void {
  const stopped = new AbortController()
  const timer = setTimeout(
    () => runInBackground('[Database] the background check', () => checkWhenDue(stopped.signal)),
    START_DELAY_MS,
  )
  return () => {
    clearTimeout(timer)
    stopped.abort()
  }
}

async function checkWhenDue(signal: AbortSignal): Promise<void> {
  if (isDatabaseUnavailable()) return
  const db = getDatabase()
  const checkedAt = Number(readSyncState(db, 'integrity_checked_at'))
  if (isCheckedAtStart(db.name) || Math.abs(Date.now() - checkedAt) < CHECK_INTERVAL_MS) return

  const worker = startWorker(databaseCheckWorker)
  try {
    const { damage } = await worker.ask({ path: db.name }, (reply) => reply, { timeoutMs: null, signal })
    if (damage) markDamaged(db.name, new Error(damage))
    else writeSyncState(db, 'integrity_checked_at', String(Date.now()))
  } catch (error) {
    if (!signal.aborted) throw error
  } finally {
    await worker.kill()
  }
}
