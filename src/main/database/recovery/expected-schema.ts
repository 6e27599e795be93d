/** What a damaged file's schema should be, from running the migrations up to the version that the file records. */
import Sqlite from 'better-sqlite3'
import { MIGRATIONS } from '../migrations/list'
import { runMigrations } from '../migrations/runner'
import type { Db } from '../statements'

export interface TableDefinition {
  name: string
  sql: string
}

export interface DefinitionRepair extends TableDefinition {
  /** The row of `sqlite_schema` to correct. */
  rowid: number
}

export function expectedTablesOf(damaged: Db): TableDefinition[] {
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

/** Damage changes bytes in place. A definition of another length was changed on purpose, and is left alone. */
export function findAlteredTables(damaged: Db, expected: TableDefinition[]): DefinitionRepair[] {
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

/** A version that cannot be read counts as the newest, so that no lost table goes unreported. */
function recordedVersionOf(damaged: Db): number {
  try {
    return damaged.prepare<[], number | null>('SELECT max(version) FROM schema_version').pluck().get() ?? Infinity
  } catch {
    return Infinity
  }
}
