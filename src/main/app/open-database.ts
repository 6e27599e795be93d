import { statSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME, getDatabase, markDatabaseUnavailable } from '../database/connection'
import { getUserDataDir } from '../shell'

/** Checking, migrating or even rebuilding this much is over before the browser has started. */
const QUICK_UP_TO_BYTES = 32 * 1024 * 1024

/**
 * Opening blocks the event loop, which the splash needs to appear. So a database that may take long waits for the
 * splash. Never rejects: without a database the window still opens, and shows its recovery screen.
 */
export async function openDatabaseAtStart(splashShown: Promise<unknown>): Promise<void> {
  if (databaseSize() > QUICK_UP_TO_BYTES) await Promise.allSettled([splashShown])
  try {
    getDatabase()
  } catch (error) {
    console.error('[Main] the database could not be opened:', error)
    markDatabaseUnavailable()
  }
}

function databaseSize(): number {
  try {
    return statSync(join(getUserDataDir(), DATABASE_FILE_NAME)).size
  } catch {
    return 0
  }
}
