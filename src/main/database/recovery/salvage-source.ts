/**
 * Opens a damaged file for reading. A wrong header or table definition hides rows whose pages are whole, so these
 * are corrected first, in a working copy.
 */
import { constants, copyFileSync, existsSync, rmSync, statSync } from 'node:fs'
import Sqlite from 'better-sqlite3'
import type { Db } from '../statements'
import { type DefinitionRepair, expectedTablesOf, findAlteredTables, type TableDefinition } from './expected-schema'
import { findHeaderDamage, HEADER_BYTES, hasPagesBeyondCount, isShorterThanCount, repairHeader } from './header'
import { emptySchemaTable, insertSchemaEntries, readTablesAroundDamage } from './schema-table'

export interface SalvageSource {
  db: Db
  label: 'quarantine' | 'repaired-copy'
  expectedTables: TableDefinition[]
}

export function withSalvageSource(keptPath: string, read: (source: SalvageSource) => void): void {
  // SQLite would take it for a new database, and delete the write-ahead log beside it.
  if (statSync(keptPath).size < HEADER_BYTES) return
  let path = keptPath
  const switchToCopy = () => {
    if (path === keptPath) path = createWorkingCopy(keptPath)
  }
  try {
    if (findHeaderDamage(keptPath) || hasPagesBeyondCount(keptPath)) switchToCopy()

    // In a file that is cut short, new pages would take the numbers of lost ones, and be read as their rows.
    const entries = isShorterThanCount(keptPath) ? null : withDamagedFile(path, 'read', readTablesAroundDamage)
    if (entries?.length) {
      switchToCopy()
      replaceSchemaTable(path, entries)
    }

    const { expectedTables, repairs } = withDamagedFile(path, 'read', inspectSchema)
    if (repairs.length > 0) {
      switchToCopy()
      withDamagedFile(path, 'write', (db) => repairDefinitions(db, repairs))
    }

    const label = path === keptPath ? 'quarantine' : 'repaired-copy'
    withDamagedFile(path, 'read', (db) => read({ db, label, expectedTables }))
  } finally {
    removeWorkingCopy(keptPath)
  }
}

export function removeWorkingCopy(keptPath: string): void {
  for (const suffix of ['', '-wal', '-shm']) rmSync(workingCopyPathOf(keptPath) + suffix, { force: true })
}

function workingCopyPathOf(keptPath: string): string {
  return `${keptPath}.working-copy`
}

function createWorkingCopy(keptPath: string): string {
  const copyPath = workingCopyPathOf(keptPath)
  for (const suffix of ['', '-wal']) {
    if (existsSync(keptPath + suffix)) copyFileSync(keptPath + suffix, copyPath + suffix, constants.COPYFILE_FICLONE)
  }
  repairHeader(copyPath)
  return copyPath
}

function replaceSchemaTable(copyPath: string, entries: unknown[][]): void {
  // The write-ahead log may hold a newer first page, which would hide the emptied one.
  withDamagedFile(copyPath, 'write', (db) => db.pragma('wal_checkpoint(TRUNCATE)'))
  emptySchemaTable(copyPath)
  withDamagedFile(copyPath, 'write', (db) => insertSchemaEntries(db, entries))
}

function inspectSchema(db: Db): { expectedTables: TableDefinition[]; repairs: DefinitionRepair[] } {
  const expectedTables = expectedTablesOf(db)
  try {
    return { expectedTables, repairs: findAlteredTables(db, expectedTables) }
  } catch {
    // A page of the schema is lost. The tables that are defined before it can still be read.
    return { expectedTables, repairs: [] }
  }
}

function repairDefinitions(db: Db, repairs: DefinitionRepair[]): void {
  const update = db.prepare(
    "UPDATE sqlite_schema SET type = 'table', name = @name, tbl_name = @name, sql = @sql WHERE rowid = @rowid",
  )
  for (const repair of repairs) update.run(repair)
}

function withDamagedFile<Result>(path: string, access: 'read' | 'write', use: (db: Db) => Result): Result {
  const db = new Sqlite(path, { readonly: access === 'read', fileMustExist: true })
  try {
    // Without this, SQLite refuses the whole of a file that is cut short or has one bad entry in its schema.
    db.unsafeMode().pragma('writable_schema = ON')
    db.pragma('cell_size_check = ON')
    return use(db)
  } finally {
    db.close()
  }
}
