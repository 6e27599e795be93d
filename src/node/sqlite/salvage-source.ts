/**
 * Opens a damaged file for reading. A wrong header or table definition hides rows whose pages are whole, so these
 * are corrected first, in a working copy.
 */
import { constants, copyFileSync, existsSync, rmSync, statSync } from 'node:fs'
import Sqlite, { type Database } from 'better-sqlite3'
import { findHeaderDamage, HEADER_BYTES, hasPagesBeyondCount, isShorterThanCount, repairHeader } from './header'
import { emptySchemaTable, insertSchemaEntries, readTablesAroundDamage, schemaCopyPathOf } from './schema-table'

const COPIED_SUFFIXES = ['', '-wal', schemaCopyPathOf('')]

export interface TableDefinition {
  name: string
  sql: string
}

interface DefinitionRepair extends TableDefinition {
  /** The row of `sqlite_schema` to correct. */
  rowid: number
}

export interface SalvageSource {
  db: Database
  label: 'quarantine' | 'repaired-copy'
  expectedTables: TableDefinition[]
}

/** What the schema of the damaged file should be. */
export type ExpectedTablesOf = (damaged: Database) => TableDefinition[]

export function withSalvageSource(
  keptPath: string,
  expectedTablesOf: ExpectedTablesOf,
  read: (source: SalvageSource) => void,
): void {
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

    const { expectedTables, repairs } = withDamagedFile(path, 'read', (db) => inspectSchema(db, expectedTablesOf(db)))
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
  for (const suffix of [...COPIED_SUFFIXES, '-shm']) rmSync(workingCopyPathOf(keptPath) + suffix, { force: true })
}

function workingCopyPathOf(keptPath: string): string {
  return `${keptPath}.working-copy`
}

function createWorkingCopy(keptPath: string): string {
  const copyPath = workingCopyPathOf(keptPath)
  for (const suffix of COPIED_SUFFIXES) {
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

function inspectSchema(db: Database, expectedTables: TableDefinition[]) {
  try {
    return { expectedTables, repairs: findAlteredTables(db, expectedTables) }
  } catch {
    // A page of the schema is lost. The tables that are defined before it can still be read.
    return { expectedTables, repairs: [] }
  }
}

/** Damage changes bytes in place. A definition of another length was changed on purpose, and is left alone. */
function findAlteredTables(damaged: Database, expected: TableDefinition[]): DefinitionRepair[] {
  const stored = damaged
    .prepare<[], DefinitionRepair & { type: string; tbl_name: string; bytes: number }>(
      'SELECT rowid, type, name, tbl_name, sql, length(CAST(sql AS BLOB)) AS bytes FROM sqlite_schema',
    )
    .all()
  return expected.flatMap(({ name, sql }) => {
    const entry = stored.find((each) => each.sql === sql) ?? stored.find((each) => each.name === name)
    if (entry?.bytes !== Buffer.byteLength(sql)) return []
    const isIntact = entry.type === 'table' && entry.name === name && entry.tbl_name === name && entry.sql === sql
    return isIntact ? [] : { rowid: entry.rowid, name, sql }
  })
}

function repairDefinitions(db: Database, repairs: DefinitionRepair[]): void {
  const update = db.prepare(
    "UPDATE sqlite_schema SET type = 'table', name = @name, tbl_name = @name, sql = @sql WHERE rowid = @rowid",
  )
  for (const repair of repairs) update.run(repair)
}

function withDamagedFile<Result>(path: string, access: 'read' | 'write', use: (db: Database) => Result): Result {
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
