/** The one connection of the process: opened and migrated on first use, closed last at quit. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { isCorruptDatabaseError } from '@node/sqlite/errors'
import { AppError } from '@shared/errors'
import { followMovedFolder } from './moved-folder'
import { openAndMigrate } from './open'
import { assertFilesUndamaged } from './recovery/check'
import { wasDamageFoundInThisRun } from './recovery/damage'
import { getDbRecoveryNotice, rememberRecoveryThisBoot } from './recovery/notice'
import { readPendingRebuild } from './recovery/pending-rebuild'
import type { OnRecoveryProgress } from './recovery/progress'
import { deleteOldQuarantines } from './recovery/quarantine'
import { recoverCorruptDatabase } from './recovery/rebuild'
import { initDesktopSettings } from './settings'
import type { Db } from './statements'
import { describeUserDataParent, isUserDataDirCreateError } from './user-data-folder'

const log = createLogger('Database')

export { stopDatabasePollingWorkers } from './polling-workers'

export const DATABASE_FILE_NAME = 'quorvel.db'

let connection: Db | null = null
let closedAt: number | null = null
let hasWarnedOfLateAccess = false
let isUnavailable = false

/** One rebuild of a file per process: each further attempt would leave another copy of it on the disk. */
const rebuiltPaths = new Set<string>()

/** Throws what opening throws, except for a damaged file, which is rebuilt first. */
export function getDatabase(options: { onRecoveryProgress?: OnRecoveryProgress } = {}): Db {
  if (connection?.open) return connection
  warnOfLateAccess()
  const folder = getUserDataDir()
  createFolder(folder)
  connection = openOrRebuild(join(folder, DATABASE_FILE_NAME), options.onRecoveryProgress)
  initDesktopSettings(connection)
  followMovedFolder(connection, folder)
  // The notice names the file.
  if (!getDbRecoveryNotice()) deleteOldQuarantines(folder)
  isUnavailable = false
  log.info('Database initialized successfully')
  return connection
}

export function closeDatabase(): void {
  closedAt = performance.now()
  if (!connection) return
  log.info('Closing database')
  connection.close()
  connection = null
}

export function isDatabaseClosed(): boolean {
  return closedAt !== null && connection === null
}

/** Makes the pages show their recovery screen, until a later `getDatabase` succeeds. */
export function markDatabaseUnavailable(): void {
  isUnavailable = true
}

export function isDatabaseUnavailable(): boolean {
  return isUnavailable
}

/** A damaged database is open, but some queries fail until the next start has rebuilt it. */
export function isDatabaseDamaged(): boolean {
  return connection !== null && wasDamageFoundInThisRun(connection.name)
}

function createFolder(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  } catch (error) {
    if (isUserDataDirCreateError(error, folder)) {
      log.error('The user-data folder cannot be created:', describeUserDataParent(folder))
    }
    throw error
  }
}

function openOrRebuild(dbPath: string, onProgress?: OnRecoveryProgress): Db {
  log.info(`Opening database at: ${dbPath}`)
  try {
    // A half-filled database is never used: the rest of the copy would overwrite what was changed in it.
    if (readPendingRebuild(dbPath)) throw new AppError('SQLITE_CORRUPT', 'The rebuild of the database is unfinished')
    assertFilesUndamaged(dbPath)
    return openAndMigrate(dbPath)
  } catch (cause) {
    if (!isCorruptDatabaseError(cause) || rebuiltPaths.has(dbPath)) throw cause
    rebuiltPaths.add(dbPath)
    return rebuild(dbPath, cause, onProgress)
  }
}

function rebuild(dbPath: string, cause: unknown, onProgress?: OnRecoveryProgress): Db {
  log.error('The local database is corrupt; keeping it and rebuilding:', cause)
  try {
    const { db, notice } = recoverCorruptDatabase({ dbPath, cause, openAndMigrate, onProgress })
    rememberRecoveryThisBoot(notice)
    return db
  } catch (error) {
    log.error('Rebuilding the corrupt database failed; files left in place:', error)
    throw cause
  }
}

function warnOfLateAccess(): void {
  if (closedAt === null || hasWarnedOfLateAccess) return
  hasWarnedOfLateAccess = true
  log.warn(
    `getDatabase() called ${Math.round(performance.now() - closedAt)} ms after closeDatabase() (late access during quit). Reopening so this write is kept. Caller:`,
    new Error().stack,
  )
}
