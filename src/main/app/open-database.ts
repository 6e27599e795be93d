import { join } from 'node:path'
import {
  closeDatabase,
  DATABASE_FILE_NAME,
  getDatabase,
  markDatabaseUnavailable,
  stopDatabasePollingWorkers,
} from '@main/database/connection'
import { databaseBytes } from '@main/database/recovery/disk-space'
import { readPendingRebuild } from '@main/database/recovery/pending-rebuild'
import type { OnRecoveryProgress } from '@main/database/recovery/progress'
import { getUserDataDir } from '@main/shell'
import { countedMainText, mainText } from '@main/strings'
import { showSplashStatus } from '@main/window/splash'
import { createLogger } from '@node/log'

const log = createLogger('Main')

/** Checking, migrating or even rebuilding this much is over before the browser has started. */
const QUICK_UP_TO_BYTES = 32 * 1024 * 1024
const PROGRESS_INTERVAL_MS = 500

/**
 * Opening blocks the event loop, which the splash needs to appear. So a database that may take long waits for the
 * splash. Never rejects: without a database the window still opens, and shows its recovery screen.
 */
export async function openDatabaseAtStart(splashShown: Promise<unknown>): Promise<void> {
  if (mayTakeLong()) await Promise.allSettled([splashShown])
  try {
    getDatabase({ onRecoveryProgress: createProgressDisplay() })
  } catch (error) {
    log.error('the database could not be opened:', error)
    markDatabaseUnavailable()
  }
}

/** The workers stop first: a timer left running would open the database again. */
export function stopDatabase(): void {
  stopDatabasePollingWorkers()
  closeDatabase()
}

function createProgressDisplay(): OnRecoveryProgress {
  let shownAt = -Infinity
  return (progress) => {
    if (performance.now() - shownAt < PROGRESS_INTERVAL_MS) return
    shownAt = performance.now()
    showSplashStatus(
      progress.stage === 'copying'
        ? countedMainText('splashRepairing', progress.rowsCopied)
        : mainText('splashIndexing', { percent: Math.floor((100 * progress.indexed) / progress.total) }),
    )
  }
}

function mayTakeLong(): boolean {
  try {
    const dbPath = join(getUserDataDir(), DATABASE_FILE_NAME)
    return databaseBytes(dbPath) > QUICK_UP_TO_BYTES || readPendingRebuild(dbPath) !== null
  } catch {
    return false
  }
}
