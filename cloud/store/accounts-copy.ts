/** A copy of the `users` table beside the store. Recordings on this computer belong to a user's id, so it must survive. */
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import * as z from 'zod'

const accountRows = z.array(z.record(z.string(), z.union([z.string(), z.number(), z.null()])))

const copyPath = (dataDir: string) => join(dataDir, 'accounts.json')

/** Empty when there is no readable copy. */
export function readAccountsCopy(dataDir: string): z.infer<typeof accountRows> {
  try {
    return accountRows.parse(JSON.parse(readFileSync(copyPath(dataDir), 'utf8')))
  } catch {
    return []
  }
}

/** Returns the function to call after each statement: it rewrites the copy once a change of `users` is committed. */
export function maintainAccountsCopy(database: Database, dataDir: string): () => void {
  let isStale = true
  database.function('mark_accounts_changed', () => {
    isStale = true
    return null
  })
  for (const change of ['INSERT', 'UPDATE', 'DELETE']) {
    database.exec(
      `CREATE TEMP TRIGGER users_${change} AFTER ${change} ON users BEGIN SELECT mark_accounts_changed(); END`,
    )
  }

  return () => {
    if (!isStale || database.inTransaction) return
    try {
      const draft = `${copyPath(dataDir)}.draft`
      writeFileSync(draft, JSON.stringify(database.prepare('SELECT * FROM users').all()), { flush: true, mode: 0o600 })
      renameSync(draft, copyPath(dataDir))
      isStale = false
    } catch (error) {
      console.error('[Cloud] The copy of the accounts could not be written:', error)
    }
  }
}
