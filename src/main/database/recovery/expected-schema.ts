/** What a damaged file's schema should be, from running the migrations up to the version that the file records. */
import type { TableDefinition } from '@node/sqlite/salvage-source'
import Sqlite from 'better-sqlite3'
import { MIGRATIONS } from '../migrations/list'
import { runMigrations } from '../migrations/runner'
import type { Db } from '../statements'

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

/** A version that cannot be read counts as the newest, so that no lost table goes unreported. */
function recordedVersionOf(damaged: Db): number {
  try {
    return damaged.prepare<[], number | null>('SELECT max(version) FROM schema_version').pluck().get() ?? Infinity
  } catch {
    return Infinity
  }
}
