/**
 * SQLite stops loading a schema at the first entry that it cannot read, which hides every table defined after it.
 * So the working copy gets a new schema table, made of the entries before and behind the damage.
 */
import { closeSync, openSync, writeSync } from 'node:fs'
import type { Database } from 'better-sqlite3'
import { HEADER_BYTES } from './header'
import { readableRows } from './readable-rows'

const COLUMNS = ['type', 'name', 'tbl_name', 'rootpage', 'sql']

/** The header of a table's leaf page: no free block, no cell, and content that begins at byte 4096. */
const EMPTY_LEAF_PAGE = Buffer.from([0x0d, 0, 0, 0, 0, 0x10, 0, 0])

/** Returns null when the whole schema can be read. Indexes are left out: a salvage reads by rowid. */
export function readTablesAroundDamage(damaged: Database): unknown[][] | null {
  let isDamaged = false
  const entries = [
    ...readableRows(damaged, 'sqlite_schema', COLUMNS, () => {
      isDamaged = true
    }),
  ]
  return isDamaged ? entries.filter(([type]) => type === 'table') : null
}

/** The file must be closed. The root of the schema table follows the header on the first page. */
export function emptySchemaTable(copyPath: string): void {
  const file = openSync(copyPath, 'r+')
  try {
    writeSync(file, EMPTY_LEAF_PAGE, 0, EMPTY_LEAF_PAGE.length, HEADER_BYTES)
  } finally {
    closeSync(file)
  }
}

export function insertSchemaEntries(copy: Database, entries: unknown[][]): void {
  const insert = copy.prepare(`INSERT INTO sqlite_schema (${COLUMNS.join(', ')}) VALUES (?, ?, ?, ?, ?)`)
  copy.transaction(() => {
    for (const entry of entries) insert.run(entry)
  })()
}
