import type { Database } from 'better-sqlite3'
import { MIGRATIONS } from './migrations'

/** Brings the database to the newest version, in one transaction. */
export function migrate(database: Database): void {
  const current = database.pragma('user_version', { simple: true }) as number
  const newest = Math.max(...MIGRATIONS.map(({ version }) => version))
  if (current > newest) {
    throw new Error(`The data was written by a newer service (version ${current}; this one knows ${newest})`)
  }
  if (current === newest) return

  database.transaction(() => {
    for (const { version, sql } of MIGRATIONS) {
      if (version > current) database.exec(sql)
    }
    database.pragma(`user_version = ${newest}`)
  })()
}
