import { statSync } from 'node:fs'
import { findHeaderDamage } from '@node/sqlite/header'
import { quoteName, storedTablesOf } from '@node/sqlite/tables'
import { findLogDamage } from '@node/sqlite/write-ahead-log'
import { AppError } from '@shared/errors'
import type { Db } from '../statements'
import { isMarkedDamaged, wasDamageFoundInThisRun } from './damage'
import { isSchemaAltered } from './schema-checksum'

/** Checking a larger file would slow down every start; that one is checked in the background. */
const CHECK_AT_START_UP_TO_BYTES = 8 * 1024 * 1024

/** Small, and checked in a file of any size: the start reads them before there is a window to offer the repair in. */
const NEEDED_AT_START = ['desktop_settings', 'sync_state']

export function isCheckedAtStart(dbPath: string): boolean {
  return statSync(dbPath).size <= CHECK_AT_START_UP_TO_BYTES
}

/** Call it before opening: SQLite takes an empty file for a new database, and replays or deletes its write-ahead log. */
export function assertFilesUndamaged(dbPath: string): void {
  if (!wasDamageFoundInThisRun(dbPath)) throwIfFound(findHeaderDamage(dbPath) ?? findLogDamage(dbPath))
}

/** Opening reads only the first pages. This throws a corruption error for damage that lies behind them. */
export function assertUndamaged(db: Db): void {
  // A late write during quit opens the file again, and that is no moment for a rebuild.
  if (!db.memory && !wasDamageFoundInThisRun(db.name)) throwIfFound(findDamage(db))
}

/** Returns SQLite's first finding, or null. Unlike `quick_check`, this compares each index with its table. */
export function findDamageInTables(db: Db, tables: { name: string }[]): string | null {
  // Table by table, because a check of the whole file also tokenises every indexed transcript again.
  for (const { name } of tables) {
    const result = String(db.pragma(`integrity_check(${quoteName(name)})`, { simple: true }))
    if (result !== 'ok') return result
  }
  return null
}

function findDamage(db: Db): string | null {
  if (isMarkedDamaged(db.name)) return 'the last run found damage'
  const { size } = statSync(db.name)
  // SQLite silently reads the missing end of a last page as zeros. Only a journal can still supply it.
  const endsInsideAPage = size % Number(db.pragma('page_size', { simple: true })) !== 0
  if (endsInsideAPage && !statSync(`${db.name}-wal`, { throwIfNoEntry: false })?.size) return 'the file is cut short'
  if (isSchemaAltered(db)) return 'the schema does not match its checksum'
  const isSmall = isCheckedAtStart(db.name)
  const tables = storedTablesOf(db).filter(({ name }) => isSmall || NEEDED_AT_START.includes(name))
  return findDamageInTables(db, tables)
}

function throwIfFound(finding: string | null): void {
  if (finding) throw new AppError('SQLITE_CORRUPT', `database disk image is malformed: ${finding}`)
}
