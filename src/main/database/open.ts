import { keepSchemaCopy } from '@node/sqlite/schema-table'
import Sqlite from 'better-sqlite3'
import { runMigrations } from './migrations/runner'
import { assertUndamaged } from './recovery/check'
import { storeSchemaChecksum } from './recovery/schema-checksum'
import type { Db } from './statements'

/** A connection on the newest schema, with foreign keys enforced. After a throw no connection is left open. */
export function openAndMigrate(path: string): Db {
  const db = new Sqlite(path, { timeout: 5000 })
  try {
    assertUndamaged(db)
    db.pragma('journal_mode = WAL')
    db.pragma('foreign_keys = ON')
    // Otherwise the words of a deleted recording stay readable in the file's free pages.
    db.pragma('secure_delete = ON')
    // A migration lost to a power cut simply runs again, so the first start need not wait for the disk each time.
    db.pragma('synchronous = NORMAL')
    runMigrations(db)
    storeSchemaChecksum(db)
    if (!db.memory) keepSchemaCopy(db)
    // A queued meeting must not be lost that way.
    db.pragma('synchronous = FULL')
    return db
  } catch (error) {
    db.close()
    throw error
  }
}
