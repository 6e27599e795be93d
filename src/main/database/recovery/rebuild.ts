import type { DbRecoveryNotice } from '@bridge/namespaces/app'
import { createLogger } from '@main/log'
import { errorMessage } from '@shared/errors'
import { deleteOrphanedDetails } from '../cache/cached-transcripts'
import { refillSearchIndex } from '../cache/transcript-search'
import { restoreMissingMeetings } from '../meetings/meeting-sessions'
import { type Db, execute } from '../statements'
import { realignSyncScopes } from '../sync/pending-sync-levels'
import { forgetPullCursors } from '../sync/sync-state'
import { clearDamageMark } from './damage'
import { getDbRecoveryNotice, storeNotice } from './notice'
import { createProgressLog, type OnRecoveryProgress } from './progress'
import { describeDatabaseFiles, quarantineCorruptDatabase, restoreQuarantine } from './quarantine'
import { emptyReport, type SalvageReport, salvageRows } from './salvage'

const log = createLogger('Database')

interface Rebuild {
  dbPath: string
  cause: unknown
  openAndMigrate: (path: string) => Db
  salvage?: typeof salvageRows
  /** By default progress goes to the log. */
  onProgress?: OnRecoveryProgress
}

/** Keeps the damaged file under another name, and fills a fresh database with every row it still gives. */
export function recoverCorruptDatabase(rebuild: Rebuild): { db: Db; notice: DbRecoveryNotice } {
  const { dbPath, cause, salvage = salvageRows, onProgress = createProgressLog() } = rebuild
  log.warn(`Damaged files (${errorMessage(cause)}):`, describeDatabaseFiles(dbPath))
  const { db, backupPath } = replaceWithFreshDatabase(rebuild)
  // Stored before and all through the copy, so that a start after an interruption still tells the person.
  const storeUnfinished = (report: SalvageReport) => storeNotice(db, { ...report, backupPath, salvageComplete: false })
  try {
    storeUnfinished(emptyReport())
    const report = salvage(db, backupPath, (soFar) => {
      storeUnfinished(soFar)
      onProgress({ stage: 'copying', rowsCopied: soFar.rowsCopied })
    })
    repairCopiedRows(db, report, onProgress)
    const notice = { ...report, backupPath, salvageComplete: true }
    storeNotice(db, notice)
    log.info(`Rebuilt with ${report.rowsCopied} rows; the damaged file is kept at ${backupPath}`)
    return { db, notice }
  } catch (error) {
    db.close()
    throw error
  }
}

/** What a rebuild that was killed had copied is kept, and must be mended and found by a search all the same. */
export function finishInterruptedRebuild(db: Db, onProgress = createProgressLog()): void {
  const notice = getDbRecoveryNotice()
  if (notice && !notice.salvageComplete) repairCopiedRows(db, notice, onProgress)
}

function replaceWithFreshDatabase({ dbPath, openAndMigrate }: Rebuild): { db: Db; backupPath: string } {
  const now = new Date()
  const quarantine = quarantineCorruptDatabase(dbPath, now)
  try {
    clearDamageMark(dbPath)
    return { db: openAndMigrate(dbPath), backupPath: quarantine.backupPath }
  } catch (error) {
    restoreQuarantine(dbPath, quarantine, now)
    throw error
  }
}

/** Rows arrive without those they depend on, perhaps from an older schema, and without their search index. */
function repairCopiedRows(db: Db, report: SalvageReport, onProgress: OnRecoveryProgress): void {
  try {
    realignSyncScopes(db)
    restoreMissingMeetings(db)
    deleteOrphanedDetails(db)
    // Chats, prompts and folders that were lost come back only with a pull from the beginning.
    forgetPullCursors(db)
    // A recording listed here counts as indexed for questions, which it no longer is when its passages are gone.
    const lostPassages = report.tables.some(({ table, readError }) => table === 'local_ask_passages' && readError)
    if (lostPassages) execute(db, 'DELETE FROM local_ask_sources')
    refillSearchIndex(db, (indexed, total) => onProgress({ stage: 'indexing', indexed, total }))
  } catch (error) {
    log.warn('could not repair the copied rows:', error)
    report.error ??= errorMessage(error)
  }
}
