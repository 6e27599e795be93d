import { copyFileSync, existsSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { renameSyncWithRetry } from '@node/rename-with-retry'
import { isWriteFailure } from '@node/sqlite/errors'
import { deleteOldKeptFiles, markRescued } from '@node/sqlite/kept-files'
import { salvageRows } from '@node/sqlite/salvage'
import type { TableDefinition } from '@node/sqlite/salvage-source'
import { withoutForeignKeys } from '@node/sqlite/tables'
import type { StoreRepair } from '@shared/cloud/local-service'
import { errorCode } from '@shared/errors'
import { hasFoundAll } from '@shared/salvage-report'
import Database from 'better-sqlite3'
import { readAccountsCopy } from './accounts-copy'
import { appliedOf, type Migration, migrate } from './migrate'

/** A damaged store that was kept, and when. */
const KEPT_STORE = /^cloud\.corrupt-(\d+)\.db/

/**
 * Replaces a damaged store by a new one with every row that can be read and the accounts of the copy. The damaged file
 * is kept beside it, for a month if nothing in it was lost. It stays in place until the new one is whole, so an
 * interrupted rebuild starts over at the next start.
 */
export function rebuildStore(path: string, migrations: Migration[], now: number): StoreRepair {
  const draftPath = `${path}.draft`
  for (const suffix of ['', '-journal']) rmSync(draftPath + suffix, { force: true })
  const draft = new Database(draftPath)
  let isComplete: boolean
  try {
    migrate(draft, migrations)
    const report = salvageRows(draft, {
      damagedPath: path,
      notCopied: ['migrations'],
      expectedTablesOf: (damaged) => expectedTablesOf(damaged, migrations),
    })
    isComplete = withoutForeignKeys(draft, () => {
      for (const account of readAccountsCopy(dirname(path))) insertRow(draft, 'users', account)
      restoreParents(draft, path)
      const orphanCount = deleteOrphans(draft)
      // Deleting a row leaves its files to be deleted. Those of a lost recording may be all that is left of it.
      draft.exec('DELETE FROM storage_garbage')
      return orphanCount === 0 && hasFoundAll(report)
    })
    // Computers that still have what was lost go by it.
    if (!isComplete) insertRow(draft, 'service_values', { name: 'repaired_at', value: String(now) })
  } finally {
    draft.close()
  }

  const keptPath = join(dirname(path), `cloud.corrupt-${now}.db`)
  for (const suffix of ['', '-wal']) if (existsSync(path + suffix)) copyFileSync(path + suffix, keptPath + suffix)
  if (isComplete) markRescued(keptPath)
  renameSyncWithRetry(draftPath, rebuiltPathOf(path))
  finishRebuild(path)
  return { isComplete }
}

export function deleteOldKeptStores(dataDir: string, now: number): void {
  deleteOldKeptFiles(dataDir, now, (name) => Number(name.match(KEPT_STORE)?.[1]))
}

const rebuiltPathOf = (path: string) => `${path}.rebuilt`

/** Puts a rebuilt store in its place. A kill may come between these steps, so call it at each start too. */
export function finishRebuild(path: string): void {
  if (!existsSync(rebuiltPathOf(path))) return
  // The new store must not get the old one's log, nor the old one be opened without it.
  for (const suffix of ['-wal', '-shm']) rmSync(path + suffix, { force: true })
  renameSyncWithRetry(rebuiltPathOf(path), path)
}

/** What the schema was, by the migrations that the damaged store has recorded; all of them when it can't say. */
function expectedTablesOf(damaged: Database.Database, migrations: Migration[]): TableDefinition[] {
  const reference = new Database(':memory:')
  try {
    migrate(reference, appliedOf(damaged, migrations))
    return reference.prepare<[], TableDefinition>("SELECT name, sql FROM sqlite_schema WHERE type = 'table'").all()
  } finally {
    reference.close()
  }
}

/**
 * One page holds the sessions or media of forty recordings, whose transcripts would then be deleted as nobody's. An index
 * still knows whose session it was, and when.
 */
function restoreParents(draft: Database.Database, damagedPath: string): void {
  const insertSession = draft.prepare(`
    INSERT OR IGNORE INTO work_sessions (id, user_id, name, source_type, created_at, updated_at)
    SELECT :id, :user_id, coalesce(suggested_name, 'Recovered recording'), 'upload', :created_at, :created_at
    FROM transcripts WHERE session_id = :id`)
  try {
    const damaged = new Database(damagedPath, { readonly: true })
    try {
      const sql = 'SELECT id, user_id, created_at FROM work_sessions INDEXED BY work_sessions_newest_first'
      for (const session of damaged.prepare<[], object>(sql).iterate()) insertSession.run(session)
    } finally {
      damaged.close()
    }
  } catch (error) {
    // The index can be damaged as well.
    if (isWriteFailure(error)) throw error
  }
  draft.exec(`
    INSERT OR IGNORE INTO media (id, session_id, kind, status)
    SELECT media_id, session_id, 'audio', 'completed' FROM transcripts WHERE media_id NOT IN (SELECT id FROM media)`)
}

/** Leaves out a row that damage has made invalid. A full disk throws. */
function insertRow(target: Database.Database, table: string, row: object): void {
  const columns = Object.keys(row).map((column) => `"${column}"`)
  const sql = `INSERT OR REPLACE INTO "${table}" (${columns.join()}) VALUES (${columns.map(() => '?').join()})`
  try {
    target.prepare(sql).run(Object.values(row))
  } catch (error) {
    if (!/^SQLITE_(CONSTRAINT|MISMATCH|ERROR)/.test(errorCode(error) ?? '')) throw error
  }
}

/** Rows whose parent was lost. Returns their number. */
function deleteOrphans(database: Database.Database): number {
  const orphans = database.pragma('foreign_key_check') as { table: string; rowid: number }[]
  for (const { table, rowid } of orphans) database.prepare(`DELETE FROM "${table}" WHERE rowid = ?`).run(rowid)
  return orphans.length === 0 ? 0 : orphans.length + deleteOrphans(database)
}
