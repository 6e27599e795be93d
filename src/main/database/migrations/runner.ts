import { columnsOf, quoteName, withoutForeignKeys } from '@node/sqlite/tables'
import { type Db, execute, selectValue, transaction } from '../statements'
import { MIGRATIONS } from './list'
import type { Migration } from './migration'

/** Applies every migration above the stored version. One that fails is rolled back alone and ends the run. */
export function runMigrations(db: Db, migrations: readonly Migration[] = MIGRATIONS): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS schema_version (
      version INTEGER PRIMARY KEY,
      name TEXT NOT NULL,
      applied_at INTEGER NOT NULL
    )
  `)
  const current = selectValue<number>(db, 'SELECT max(version) FROM schema_version') ?? 0
  // With enforcement on, rebuilding a parent table would delete its children's rows, and it
  // cannot be switched off inside a transaction. Each migration is checked before its commit instead.
  withoutForeignKeys(db, () => {
    for (const migration of migrations) {
      if (migration.version > current) apply(db, migration)
    }
  })
}

function apply(db: Db, migration: Migration): void {
  const { version, name } = migration
  migration.before?.(db)
  transaction(db, () => {
    // A salvage can leave orphans behind; only new ones are the migration's fault.
    const orphansBefore = countOrphans(db)
    applyAddColumns(db, migration)
    db.exec(migration.sql ?? '')
    if (countOrphans(db) > orphansBefore) throw new Error(`[Migrations] v${version} would leave rows without a parent`)
    execute(db, 'INSERT INTO schema_version (version, name, applied_at) VALUES (?, ?, ?)', version, name, Date.now())
  })
}

function applyAddColumns(db: Db, { addColumns = [] }: Migration): void {
  for (const { table, column, definition } of addColumns) {
    if (columnsOf(db, table).includes(column)) continue
    db.exec(`ALTER TABLE ${quoteName(table)} ADD COLUMN ${quoteName(column)} ${definition}`)
  }
}

function countOrphans(db: Db): number {
  return selectValue<number>(db, 'SELECT count(*) FROM pragma_foreign_key_check') ?? 0
}
