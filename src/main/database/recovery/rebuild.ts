import { existsSync } from 'node:fs'
import type { DbRecoveryNotice } from '@bridge/namespaces/app'
import { createLogger } from '@node/log'
import { isCorruptDatabaseError, isWriteFailure } from '@node/sqlite/errors'
import { markRescued } from '@node/sqlite/kept-files'
import { emptyReport, salvageRows } from '@node/sqlite/salvage'
import { removeWorkingCopy, type TableDefinition } from '@node/sqlite/salvage-source'
import { errorMessage } from '@shared/errors'
import { hasFoundAll, type SalvageReport } from '@shared/salvage-report'
import Sqlite from 'better-sqlite3'
import { deleteOrphanedDetails } from '../cache/cached-transcripts'
import { refillSearchIndex } from '../cache/transcript-search'
import { restoreMissingMeetings } from '../meetings/meeting-sessions'
import { MIGRATIONS } from '../migrations/list'
import { runMigrations } from '../migrations/runner'
import type { Db } from '../statements'
import { realignSyncScopes } from '../sync/pending-sync-levels'
import { forgetPullCursors, forgetStagingReconciled } from '../sync/sync-state'
import { clearDamageMark } from './damage'
import { assertRoomToCopy, databaseBytes, freeBytesBeside } from './disk-space'
import { readStoredNotice, storeNotice } from './notice'
import { clearPendingRebuild, markRebuildPending, readPendingRebuild } from './pending-rebuild'
import { createProgressLog, type OnRecoveryProgress } from './progress'
import { backupPathOf, describeDatabaseFiles, quarantineCorruptDatabase, restoreQuarantine } from './quarantine'
import { SCHEMA_CHECKSUM_TABLE } from './schema-checksum'

const log = createLogger('Database')

interface Rebuild {
  dbPath: string
  cause: unknown
  openAndMigrate: (path: string) => Db
  salvage?: typeof salvageRows
  freeBytes?: typeof freeBytesBeside
  /** By default progress goes to the log. */
  onProgress?: OnRecoveryProgress
}

/**
 * Keeps the damaged file under another name, and fills a fresh database with every row that can be read from it.
 * When this throws or the process is killed, the next call continues the copy.
 */
export function recoverCorruptDatabase(rebuild: Rebuild): { db: Db; notice: DbRecoveryNotice } {
  const { dbPath, cause } = rebuild
  log.warn(`Damaged files (${errorMessage(cause)}):`, describeDatabaseFiles(dbPath))
  const startedAt = readPendingRebuild(dbPath) ?? new Date()
  const backupPath = backupPathOf(dbPath, startedAt)
  const db = existsSync(backupPath) ? reopenFreshDatabase(rebuild, backupPath) : createFreshDatabase(rebuild, startedAt)
  try {
    const notice = fillFreshDatabase(db, backupPath, rebuild)
    if (hasFoundAll(notice)) markRescued(backupPath)
    clearPendingRebuild(dbPath)
    log.info(`Rebuilt with ${notice.rowsCopied} rows; the damaged file is kept at ${backupPath}`)
    return { db, notice }
  } catch (error) {
    db.close()
    throw error
  }
}

function createFreshDatabase({ dbPath, openAndMigrate, freeBytes = freeBytesBeside }: Rebuild, startedAt: Date): Db {
  assertRoomToCopy(databaseBytes(dbPath), freeBytes(dbPath))
  markRebuildPending(dbPath, startedAt)
  const quarantine = quarantineCorruptDatabase(dbPath, startedAt)
  try {
    clearDamageMark(dbPath)
    return openAndMigrate(dbPath)
  } catch (error) {
    restoreQuarantine(dbPath, quarantine, new Date())
    throw error
  }
}

function reopenFreshDatabase({ dbPath, openAndMigrate, freeBytes = freeBytesBeside }: Rebuild, backupPath: string): Db {
  removeWorkingCopy(backupPath)
  assertRoomToCopy(databaseBytes(backupPath) - databaseBytes(dbPath), freeBytes(dbPath))
  clearDamageMark(dbPath)
  try {
    return openAndMigrate(dbPath)
  } catch (error) {
    if (!isCorruptDatabaseError(error)) throw error
    // It holds only copies, so it is set aside and the copy starts again.
    restoreQuarantine(dbPath, { backupPath, moved: [] }, new Date())
    return openAndMigrate(dbPath)
  }
}

/** The notice is stored all through the copy: it is also the record of how far the copy has come. */
function fillFreshDatabase(db: Db, backupPath: string, rebuild: Rebuild): DbRecoveryNotice {
  const { salvage = salvageRows, onProgress = createProgressLog() } = rebuild
  const stored = readStoredNotice(db)
  const earlier = stored?.backupPath === backupPath ? stored : null
  if (earlier?.salvageComplete) return earlier

  const storeUnfinished = (report: SalvageReport) => storeNotice(db, { ...report, backupPath, salvageComplete: false })
  storeUnfinished(earlier ?? emptyReport())
  // The last table of an interrupted copy may be incomplete.
  const finishedTables = earlier?.tables.slice(0, -1) ?? []
  const report = salvage(db, {
    damagedPath: backupPath,
    notCopied: ['schema_version', SCHEMA_CHECKSUM_TABLE],
    expectedTablesOf,
    finishedTables,
    onCommit(soFar) {
      storeUnfinished(soFar)
      onProgress({ stage: 'copying', rowsCopied: soFar.rowsCopied })
    },
  })
  storeUnfinished(report)
  repairCopiedRows(db, report, onProgress)
  const notice = { ...report, backupPath, salvageComplete: true }
  storeNotice(db, notice)
  return notice
}

/** Rows arrive without those they depend on, perhaps from an older schema, and without their search index. */
function repairCopiedRows(db: Db, report: SalvageReport, onProgress: OnRecoveryProgress): void {
  try {
    realignSyncScopes(db)
    restoreMissingMeetings(db)
    deleteOrphanedDetails(db)
    // Chats, prompts and folders that were lost come back only with a pull from the beginning.
    forgetPullCursors(db)
    forgetStagingReconciled(db)
    refillSearchIndex(db, (indexed, total) => onProgress({ stage: 'indexing', indexed, total }))
  } catch (error) {
    if (isWriteFailure(error)) throw error
    log.warn('could not repair the copied rows:', error)
    report.error ??= errorMessage(error)
  }
}

/** What a damaged file's schema should be, from running the migrations up to the version that the file records. */
function expectedTablesOf(damaged: Db): TableDefinition[] {
  const version = recordedVersionOf(damaged)
  const reference = new Sqlite(':memory:')
  try {
    runMigrations(
      reference,
      MIGRATIONS.filter((migration) => migration.version <= version),
    )
    return reference.prepare<[], TableDefinition>("SELECT name, sql FROM sqlite_schema WHERE type = 'table'").all()
  } finally {
    reference.close()
  }
}

/** A version that cannot be read counts as the newest, so that no lost table goes unreported. */
function recordedVersionOf(damaged: Db): number {
  try {
    return damaged.prepare<[], number | null>('SELECT max(version) FROM schema_version').pluck().get() ?? Infinity
  } catch {
    return Infinity
  }
}
