/** The cloud's recording sessions. They have no owner column: the table is emptied when another user signs in. */
import type { CachedObject } from '@bridge/namespaces/cache'
import { isRecord } from '@shared/json'
import { limitOrAll } from '../rows'
import { type Db, execute, selectValue, selectValues, transaction } from '../statements'
import { firstText, parseRecord } from '../stored-json'
import { identifiedObjects, mayPrune } from './cloud-list'

const UPSERT = `
  INSERT OR REPLACE INTO cached_sessions (id, data, name, status, created_at, updated_at, cached_at)
  VALUES (@id, @data, @name, @status, @createdAt, @updatedAt, @now)`

export function upsertAndPruneSessions(db: Db, list: CachedObject[]): void {
  const sessions = identifiedObjects(list)
  transaction(db, () => {
    const existingCount = selectValue<number>(db, 'SELECT count(*) FROM cached_sessions') ?? 0
    for (const session of sessions) {
      const createdAt = firstText(session.createdAt, session.created_at)
      execute(db, UPSERT, {
        id: session.id,
        data: JSON.stringify(session),
        name: firstText(session.name),
        status: firstText(session.status),
        createdAt,
        updatedAt: firstText(session.updatedAt, session.updated_at, createdAt),
        now: Date.now(),
      })
    }
    if (mayPrune('session', sessions.length, existingCount)) {
      const ids = JSON.stringify(sessions.map(({ id }) => id))
      execute(db, 'DELETE FROM cached_sessions WHERE id NOT IN (SELECT value FROM json_each(?))', ids)
    }
  })
}

/** Newest first. */
export function getCachedSessions(db: Db, limit?: number): CachedObject[] {
  const sql = 'SELECT data FROM cached_sessions ORDER BY created_at DESC LIMIT ?'
  return selectValues<string>(db, sql, limitOrAll(limit)).map(parseRecord).filter(isRecord)
}

export function clearCachedSessions(db: Db): void {
  execute(db, 'DELETE FROM cached_sessions')
}
