/** Copies what can still be read of a damaged database into a fresh one. */
import type { DbRecoveryNotice } from '@bridge/namespaces/app'
import { errorCode, errorMessage } from '@shared/errors'
import Sqlite, { type Statement } from 'better-sqlite3'
import { columnsOf, type Db, quoteName, storedTablesOf, transaction, withoutForeignKeys } from '../statements'
import { readableRows } from './readable-rows'

export type SalvageReport = Omit<DbRecoveryNotice, 'backupPath' | 'salvageComplete'>
type TableReport = SalvageReport['tables'][number]

/**
 * Rows are committed in portions, so that the journal stays small and an interrupted copy keeps what it has.
 * Larger portions outlive the quick garbage collections and pile up in memory.
 */
const BYTES_PER_COMMIT = 2 * 1024 * 1024

export function emptyReport(): SalvageReport {
  return { source: 'none', schemaReadable: false, rowsCopied: 0, tables: [] }
}

/** Never throws: what went wrong stands in the report, which `onCommit` sees as it grows. */
export function salvageRows(fresh: Db, damagedPath: string, onCommit: (report: SalvageReport) => void): SalvageReport {
  const report = emptyReport()
  let damaged: Db | undefined
  try {
    damaged = new Sqlite(damagedPath, { readonly: true, fileMustExist: true })
    copyTables(fresh, damaged, report, onCommit)
  } catch (error) {
    report.error = errorMessage(error)
  } finally {
    damaged?.close()
  }
  return report
}

function copyTables(fresh: Db, damaged: Db, report: SalvageReport, onCommit: (report: SalvageReport) => void): void {
  // Without this, SQLite refuses the whole of a file that is cut short or has one bad entry in its schema.
  damaged.unsafeMode().pragma('writable_schema = ON')
  damaged.pragma('cell_size_check = ON')
  const damagedTables = copyableTables(damaged)
  if (damagedTables.length === 0) return
  Object.assign(report, { source: 'quarantine', schemaReadable: true })

  withoutForeignKeys(fresh, () => {
    for (const table of copyableTables(fresh)) {
      const entry: TableReport = { table, copied: 0 }
      report.tables.push(entry)
      if (!damagedTables.includes(table)) {
        entry.readError = 'no such table'
        continue
      }
      for (const copied of copyTable(fresh, damaged, entry)) {
        entry.copied += copied
        report.rowsCopied += copied
        if (copied > 0) onCommit(report)
      }
    }
  })
}

/** Caches come last: should the copy be interrupted, they are what can be fetched again. */
function copyableTables(db: Db): string[] {
  const names = storedTablesOf(db).flatMap(({ name, type }) =>
    type === 'table' && name !== 'schema_version' ? name : [],
  )
  return names.sort((a, b) => Number(a.startsWith('cache')) - Number(b.startsWith('cache')) || a.localeCompare(b))
}

/** Yields the number of rows of each committed portion. */
function* copyTable(fresh: Db, damaged: Db, entry: TableReport): Generator<number> {
  const columns = commonColumns(fresh, damaged, entry)
  if (columns.length === 0) return
  const insert = fresh.prepare(
    `INSERT OR REPLACE INTO ${quoteName(entry.table)} (${columns.map(quoteName).join(', ')})
     VALUES (${columns.map(() => '?').join(', ')})`,
  )
  const rows = readableRows(damaged, entry.table, columns, (error) => {
    entry.readError ??= errorMessage(error)
  })
  for (const portion of inPortions(rows)) {
    yield transaction(fresh, () => portion.filter((row) => tryInsert(insert, row)).length)
  }
}

function commonColumns(fresh: Db, damaged: Db, entry: TableReport): string[] {
  try {
    const damagedColumns = columnsOf(damaged, entry.table)
    return columnsOf(fresh, entry.table).filter((column) => damagedColumns.includes(column))
  } catch (error) {
    entry.readError = errorMessage(error)
    return []
  }
}

function* inPortions(rows: Iterable<unknown[]>): Generator<unknown[][]> {
  let portion: unknown[][] = []
  let bytes = 0
  for (const row of rows) {
    portion.push(row)
    for (const value of row) bytes += typeof value === 'string' || value instanceof Uint8Array ? value.length : 8
    if (bytes < BYTES_PER_COMMIT) continue
    yield portion
    portion = []
    bytes = 0
  }
  if (portion.length > 0) yield portion
}

/** A row that does not fit the schema is skipped. Anything else, a full disk for one, ends the salvage. */
function tryInsert(insert: Statement, row: unknown[]): boolean {
  try {
    insert.run(row)
    return true
  } catch (error) {
    if (/^SQLITE_(CONSTRAINT|MISMATCH|TOOBIG)/.test(errorCode(error) ?? '')) return false
    throw error
  }
}
