import { runInBackground } from '@main/background'
import { SECOND } from '@shared/time/durations'
import type { Db } from './statements'

const RETRY_MS = 2 * SECOND

/**
 * The connection overwrites what it deletes (`secure_delete`), but the write-ahead log still holds the earlier versions
 * of those pages. This empties it. While another process reads the database, as its check does, that is tried again.
 */
export function eraseDeletedRows(db: Db): void {
  runInBackground('[Database] emptying the write-ahead log', () => {
    if (db.open && !truncateLog(db)) setTimeout(eraseDeletedRows, RETRY_MS, db).unref()
  })
}

/** Does not wait for a reader: that would block the event loop. */
function truncateLog(db: Db): boolean {
  const timeoutMs = Number(db.pragma('busy_timeout', { simple: true }))
  db.pragma('busy_timeout = 0')
  try {
    return db.pragma('wal_checkpoint(TRUNCATE)', { simple: true }) === 0
  } finally {
    db.pragma(`busy_timeout = ${timeoutMs}`)
  }
}
