/**
 * SQLite stops loading a schema at the first entry that it cannot read, which hides every table defined after it.
 * So the working copy gets a new schema table, made of the entries before and behind the damage.
 */
import { closeSync, existsSync, openSync, readFileSync, writeFileSync, writeSync } from 'node:fs'
import { createLogger } from '@node/log'
import type { Database } from 'better-sqlite3'
import * as z from 'zod'
import { HEADER_BYTES } from './header'
import { readableRows } from './readable-rows'

const log = createLogger('Database')

const COLUMNS = ['type', 'name', 'tbl_name', 'rootpage', 'sql']

/** The header of a table's leaf page: no free block, no cell, and content that begins at byte 4096. */
const EMPTY_LEAF_PAGE = Buffer.from([0x0d, 0, 0, 0, 0, 0x10, 0, 0])

const schemaCopy = z.object({ cookie: z.number(), tables: z.array(z.array(z.union([z.string(), z.number()]))) })

export const schemaCopyPathOf = (databasePath: string) => `${databasePath}.schema`

/** Call it when the schema is complete. Without the copy, a lost page of the schema costs all tables that it defined. */
export function keepSchemaCopy(db: Database): void {
  const tables = db
    .prepare(`SELECT ${COLUMNS.join(', ')} FROM sqlite_schema WHERE type = 'table'`)
    .raw()
    .all()
  const copy = JSON.stringify({ cookie: cookieOf(db), tables })
  if (readCopy(db.name) === copy) return
  try {
    writeFileSync(schemaCopyPathOf(db.name), copy)
  } catch (error) {
    log.warn('the copy of the schema could not be written:', error)
  }
}

/** Returns null when the whole schema can be read. Indexes are left out: a salvage reads by rowid. */
export function readTablesAroundDamage(damaged: Database): unknown[][] | null {
  let isDamaged = false
  const entries = [
    ...readableRows(damaged, 'sqlite_schema', COLUMNS, () => {
      isDamaged = true
    }),
  ]
  if (!isDamaged) return null
  const tables = entries.filter(([type]) => type === 'table')
  const names = tables.map(([, name]) => name)
  return [...tables, ...readTablesOfCopy(damaged).filter(([, name]) => !names.includes(name))]
}

/** Empty when the schema was changed after the copy was made: a table may begin on another page by now. */
function readTablesOfCopy(damaged: Database): unknown[][] {
  try {
    const copy = schemaCopy.parse(JSON.parse(readCopy(damaged.name)))
    return copy.cookie === cookieOf(damaged) ? copy.tables : []
  } catch {
    return []
  }
}

function readCopy(databasePath: string): string {
  const path = schemaCopyPathOf(databasePath)
  return existsSync(path) ? readFileSync(path, 'utf8') : ''
}

function cookieOf(db: Database): number {
  return Number(db.pragma('schema_version', { simple: true }))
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
