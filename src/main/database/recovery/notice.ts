/** What a rebuild did, kept until the person has seen it. Nothing here throws, also not without a database. */
import type { DbRecoveryNotice } from '@bridge/namespaces/app'
import { createLogger } from '@node/log'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { deleteSetting, getSetting, readSetting, writeSetting } from '../settings'
import type { Db } from '../statements'

const log = createLogger('Database')

export const DB_RECOVERY_NOTICE_KEY = 'db_recovery_notice'

const storedNotice = z.object({
  backupPath: z.string(),
  salvageComplete: z.boolean(),
  source: z.string(),
  schemaReadable: z.boolean(),
  rowsCopied: z.number(),
  tables: z.array(z.object({ table: z.string(), copied: z.number(), readError: z.string().optional() })),
  error: z.string().optional(),
})

/** Serves the pages even when the notice could not be stored. */
let noticeOfThisBoot: DbRecoveryNotice | null = null

export function rememberRecoveryThisBoot(notice: DbRecoveryNotice): void {
  noticeOfThisBoot = notice
}

function getDatabaseRecoveryThisBoot(): DbRecoveryNotice | null {
  return noticeOfThisBoot
}

export function storeNotice(db: Db, notice: DbRecoveryNotice): void {
  try {
    writeSetting(db, DB_RECOVERY_NOTICE_KEY, JSON.stringify(notice))
  } catch (error) {
    log.warn('could not store the recovery notice:', error)
  }
}

export function readStoredNotice(db: Db): DbRecoveryNotice | null {
  return readNotice(() => readSetting(db, DB_RECOVERY_NOTICE_KEY))
}

export function getDbRecoveryNotice(): DbRecoveryNotice | null {
  return getDatabaseRecoveryThisBoot() ?? readNotice(() => getSetting(DB_RECOVERY_NOTICE_KEY))
}

export function clearDbRecoveryNotice(): void {
  noticeOfThisBoot = null
  try {
    deleteSetting(DB_RECOVERY_NOTICE_KEY)
  } catch (error) {
    log.warn('could not clear the recovery notice; it shows again at the next start:', error)
  }
}

function readNotice(readText: () => string | null): DbRecoveryNotice | null {
  try {
    return parseJsonAs(storedNotice, readText())
  } catch {
    return null
  }
}
