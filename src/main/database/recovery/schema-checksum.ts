/**
 * A flipped bit in a table's definition often leaves valid SQL, with a column of another name. None of SQLite's
 * checks finds that, so a checksum of the definitions is kept. It counts only for the schema cookie that it was taken
 * at: SQLite raises the cookie with every intended change.
 */
import { createHash } from 'node:crypto'
import { errorCode } from '@shared/errors'
import type { Db } from '../statements'

export const SCHEMA_CHECKSUM_TABLE = 'schema_checksum'

interface SchemaChecksum {
  cookie: number
  checksum: string
}

export function storeSchemaChecksum(db: Db): void {
  db.exec(`CREATE TABLE IF NOT EXISTS ${SCHEMA_CHECKSUM_TABLE} (id INTEGER PRIMARY KEY, cookie INTEGER, checksum TEXT)`)
  if (readStored(db)?.cookie === cookieOf(db)) return
  db.prepare(`INSERT OR REPLACE INTO ${SCHEMA_CHECKSUM_TABLE} VALUES (1, ?, ?)`).run(cookieOf(db), checksumOf(db))
}

export function isSchemaAltered(db: Db): boolean {
  if (!db.prepare('SELECT 1 FROM sqlite_schema WHERE name = ?').get(SCHEMA_CHECKSUM_TABLE)) return false
  try {
    const stored = readStored(db)
    return stored?.cookie === cookieOf(db) && stored.checksum !== checksumOf(db)
  } catch (error) {
    // "No such column": the damage is in the definition of this very table.
    if (errorCode(error) === 'SQLITE_ERROR') return true
    throw error
  }
}

function readStored(db: Db): SchemaChecksum | undefined {
  return db.prepare<[], SchemaChecksum>(`SELECT cookie, checksum FROM ${SCHEMA_CHECKSUM_TABLE}`).get()
}

function cookieOf(db: Db): number {
  return Number(db.pragma('schema_version', { simple: true }))
}

function checksumOf(db: Db): string {
  const entries = db.prepare('SELECT type, name, tbl_name, sql FROM sqlite_schema ORDER BY name').raw().all()
  return createHash('sha256').update(JSON.stringify(entries)).digest('hex')
}
