/** Copies what can still be read of a damaged database into a fresh one. */
import { errorCode, errorMessage } from '@shared/errors'
import type { SalvageReport } from '@shared/salvage-report'
import type { Database, Statement } from 'better-sqlite3'
import { isWriteFailure } from './errors'
import { readableRows } from './readable-rows'
import { type ExpectedTablesOf, type SalvageSource, withSalvageSource } from './salvage-source'
import { columnsOf, quoteName, storedTablesOf, withoutForeignKeys } from './tables'
import { findLogDamage } from './write-ahead-log'

type TableReport = SalvageReport['tables'][number]

/**
 * Rows are committed in portions, so that the journal stays small and an interrupted copy keeps what it has.
 * Larger portions outlive the quick garbage collections and pile up in memory.
 */
const BYTES_PER_COMMIT = 2 * 1024 * 1024

interface Salvage {
  damagedPath: string
  /** Tables that describe the file that they are in. */
  notCopied: string[]
  expectedTablesOf: ExpectedTablesOf
  /** Those that an earlier attempt finished. */
  finishedTables?: TableReport[]
  /** Sees the report as it grows. */
  onCommit?: (report: SalvageReport) => void
}

export function emptyReport(): SalvageReport {
  return { source: 'none', schemaReadable: false, rowsCopied: 0, tables: [] }
}

/**
 * What could not be read is in the report. Throws only when the fresh database cannot be written, because the remaining
 * rows are not lost then.
 */
export function salvageRows(fresh: Database, salvage: Salvage): SalvageReport {
  const { damagedPath, expectedTablesOf, finishedTables = [] } = salvage
  const rowsCopied = finishedTables.reduce((sum, { copied }) => sum + copied, 0)
  const report = { ...emptyReport(), rowsCopied, tables: [...finishedTables] }
  const logDamage = findLogDamage(damagedPath)
  if (logDamage) report.error = logDamage
  // A row that is copied a second time replaces itself, and only then does that remove its old search entry.
  fresh.pragma('recursive_triggers = ON')
  try {
    withoutForeignKeys(fresh, () => {
      withSalvageSource(damagedPath, expectedTablesOf, (source) => copyTables(fresh, source, report, salvage))
    })
  } catch (error) {
    if (isWriteFailure(error)) throw error
    report.error = errorMessage(error)
  } finally {
    fresh.pragma('recursive_triggers = OFF')
  }
  return report
}

function copyTables(
  fresh: Database,
  source: SalvageSource,
  report: SalvageReport,
  { notCopied, onCommit }: Salvage,
): void {
  const damagedTables = copyableTables(source.db, notCopied)
  if (damagedTables.length === 0) return
  Object.assign(report, { source: source.label, schemaReadable: true })

  for (const table of copyableTables(fresh, notCopied)) {
    if (report.tables.some((finished) => finished.table === table)) continue
    if (!damagedTables.includes(table)) {
      // A table that is newer than the damaged file is not lost.
      const isLost = source.expectedTables.some(({ name }) => name === table)
      if (isLost) report.tables.push({ table, copied: 0, readError: 'no such table' })
      continue
    }
    const entry: TableReport = { table, copied: 0 }
    report.tables.push(entry)
    for (const copied of copyTable(fresh, source.db, entry)) {
      entry.copied += copied
      report.rowsCopied += copied
      if (copied > 0) onCommit?.(report)
    }
    const missing = countRows(source.db, table) - entry.copied
    if (missing > 0) entry.readError ??= `${missing} of its rows were not found or not valid`
  }
}

/** SQLite counts by an index where it can, and so also counts the rows that a damaged page hides without an error. */
function countRows(damaged: Database, table: string): number {
  try {
    return (
      damaged
        .prepare<[], number>(`SELECT count(*) FROM ${quoteName(table)}`)
        .pluck()
        .get() ?? 0
    )
  } catch {
    return 0
  }
}

/** Caches come last: should the copy be interrupted, they are what can be fetched again. */
function copyableTables(db: Database, notCopied: string[]): string[] {
  const names = storedTablesOf(db).flatMap(({ name, type }) =>
    type === 'table' && !notCopied.includes(name) ? name : [],
  )
  return names.sort((a, b) => Number(a.startsWith('cache')) - Number(b.startsWith('cache')) || a.localeCompare(b))
}

/** Yields the number of rows of each committed portion. */
function* copyTable(fresh: Database, damaged: Database, entry: TableReport): Generator<number> {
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
    yield fresh.transaction(() => portion.filter((row) => tryInsert(insert, row)).length)()
  }
}

function commonColumns(fresh: Database, damaged: Database, entry: TableReport): string[] {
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
