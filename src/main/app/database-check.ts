/**
 * Checks a database that is too large to be checked at start. No query reports a damaged index: it only returns
 * fewer rows. The check runs in a child process, which unlike a thread can be ended in the middle of a statement.
 */
import { join } from 'node:path'
import { runInBackground } from '@main/background'
import { getDatabase, isDatabaseUnavailable } from '@main/database/connection'
import { isCheckedAtStart } from '@main/database/recovery/check'
import { markDamaged } from '@main/database/recovery/damage'
import { readSyncState, writeSyncState } from '@main/database/sync/sync-state'
import { runProgram } from '@main/programs/run'
import { getShell } from '@main/shell'
import { DAY, SECOND } from '@shared/time/durations'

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

  const program = join(getShell().app.getFolder('application'), 'database-check', 'index.js')
  try {
    const { exitCode, stdout, stderr } = await runProgram(process.execPath, [program, db.name], {
      timeoutMs: null,
      signal,
    })
    if (exitCode !== 0) throw new Error(`It ended with code ${exitCode}: ${stderr}`)
    if (stdout) markDamaged(db.name, new Error(stdout))
    else writeSyncState(db, 'integrity_checked_at', String(Date.now()))
  } catch (error) {
    if (!signal.aborted) throw error
  }
}
