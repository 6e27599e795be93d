import { copyFileSync, existsSync, renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { StoreRepair } from '@shared/cloud/local-service'
import { errorCode } from '@shared/errors'
import Database from 'better-sqlite3'
import { readAccountsCopy } from './accounts-copy'
import { isDamageError } from './damage'
import { type Migration, migrate } from './migrate'

/**
 * Replaces a damaged store by a new one with every row that can be read and the accounts of the copy. The damaged file
 * is kept beside it. It stays in place until the last step, so an interrupted rebuild starts over at the next start.
 */
export function rebuildStore(path: string, migrations: Migration[], now: number): StoreRepair {
  const draftPath = `${path}.draft`
  for (const suffix of ['', '-journal']) rmSync(draftPath + suffix, { force: true })
  const draft = new Database(draftPath)
  let isComplete: boolean
  try {
    migrate(draft, migrations)
    draft.pragma('foreign_keys = OFF')
    isComplete = draft.transaction(() => {
      const hasReadAll = copyReadableRows(path, draft)
      for (const account of readAccountsCopy(dirname(path))) insertRow(draft, 'users', account)
      return deleteOrphans(draft) === 0 && hasReadAll
    })()
  } finally {
    draft.close()
  }

  const keptPath = join(dirname(path), `cloud.corrupt-${now}.db`)
  if (existsSync(path)) copyFileSync(path, keptPath)
  if (existsSync(`${path}-wal`)) renameSync(`${path}-wal`, `${keptPath}-wal`)
  rmSync(`${path}-shm`, { force: true })
  renameSync(draftPath, path)
  return { isComplete }
}

/** Returns whether every table was read to its end. */
function copyReadableRows(path: string, target: Database.Database): boolean {
  if (!existsSync(path)) return false
  const tables = target
    .prepare<[], string>("SELECT name FROM sqlite_schema WHERE type = 'table' AND name != 'migrations'")
    .pluck()
    .all()
  // Read-only, so that the kept file is the damaged one unchanged.
  const source = new Database(path, { readonly: true })
  try {
    // Lets SQLite read a file that is cut short or has a bad entry in its schema.
    source.unsafeMode().pragma('writable_schema = ON')
    return tables.map((table) => copyTable(source, target, table)).every(Boolean)
  } catch (error) {
    if (!isDamageError(error)) throw error
    return false
  } finally {
    source.close()
  }
}

/** A scan ends at the first damaged page; a second one from the other end gets the rows behind it. */
function copyTable(source: Database.Database, target: Database.Database, table: string): boolean {
  return ['ASC', 'DESC'].some((direction) => {
    let hasCopiedAll = true
    try {
      for (const row of source.prepare<[], object>(`SELECT * FROM "${table}" ORDER BY rowid ${direction}`).iterate()) {
        if (!insertRow(target, table, row)) hasCopiedAll = false
      }
      return hasCopiedAll
    } catch (error) {
      if (isDamageError(error) || errorCode(error) === 'SQLITE_ERROR') return false
      throw error
    }
  })
}

/** Returns false for a row that damage has made invalid. A full disk throws. */
function insertRow(target: Database.Database, table: string, row: object): boolean {
  const columns = Object.keys(row).map((column) => `"${column}"`)
  const sql = `INSERT OR REPLACE INTO "${table}" (${columns.join()}) VALUES (${columns.map(() => '?').join()})`
  try {
    target.prepare(sql).run(Object.values(row))
    return true
  } catch (error) {
    if (/^SQLITE_(CONSTRAINT|MISMATCH|ERROR)/.test(errorCode(error) ?? '')) return false
    throw error
  }
}

/** Rows whose parent was lost. Returns their number. */
function deleteOrphans(database: Database.Database): number {
  const orphans = database.pragma('foreign_key_check') as { table: string; rowid: number }[]
  for (const { table, rowid } of orphans) database.prepare(`DELETE FROM "${table}" WHERE rowid = ?`).run(rowid)
  return orphans.length === 0 ? 0 : orphans.length + deleteOrphans(database)
}
