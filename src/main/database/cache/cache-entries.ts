/** Small responses of the cloud service, each kept whole under a key. */

import type { CachedObject, CachedSessionsStats } from '@bridge/namespaces/cache'
import { sessionsStats } from '@bridge/schemas/cache'
import type { UserId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { parseJsonAs } from '@shared/schemas'
import { type Db, execute, selectValue } from '../statements'
import { parseList, parseRecord } from '../stored-json'

const SESSIONS_STATS_KEY = 'sessions:stats'

export function setCachedSessionsStats(db: Db, stats: CachedSessionsStats): void {
  write(db, SESSIONS_STATS_KEY, null, stats)
}

export function getCachedSessionsStats(db: Db): CachedSessionsStats | null {
  return parseJsonAs(sessionsStats, read(db, SESSIONS_STATS_KEY))
}

export function setCachedUserProfile(db: Db, userId: UserId, profile: CachedObject): void {
  write(db, keyOf('profile', userId), userId, profile)
}

export function getCachedUserProfile(db: Db, userId: UserId): CachedObject | null {
  return parseRecord(read(db, keyOf('profile', userId)))
}

export function setCachedChatSessions(db: Db, userId: UserId, sessions: CachedObject[]): void {
  write(db, keyOf('chat-sessions', userId), userId, sessions)
}

export function getCachedChatSessions(db: Db, userId: UserId): CachedObject[] {
  return parseList(read(db, keyOf('chat-sessions', userId))).filter(isRecord)
}

export function setCachedProjects(db: Db, userId: UserId, projects: CachedObject[]): void {
  write(db, keyOf('projects', userId), userId, projects)
}

export function getCachedProjects(db: Db, userId: UserId): CachedObject[] {
  return parseList(read(db, keyOf('projects', userId))).filter(isRecord)
}

export function setCachedChatMessages(db: Db, userId: UserId, sessionId: string, messages: CachedObject[]): void {
  write(db, keyOf('chat-messages', userId, sessionId), userId, messages)
}

export function setCachedAnalyticsSummary(db: Db, userId: UserId, rangeKey: string, summary: CachedObject): void {
  write(db, keyOf('analytics', userId, rangeKey), userId, summary)
}

/** With null, the entries that belong to nobody. */
export function clearCacheEntries(db: Db, owner: string | null): void {
  execute(db, 'DELETE FROM cache_entries WHERE owner IS ?', owner)
}

function keyOf(...parts: string[]): string {
  return parts.map(encodeURIComponent).join(':')
}

function write(db: Db, key: string, owner: string | null, value: object): void {
  const sql = 'INSERT OR REPLACE INTO cache_entries (key, owner, data, cached_at) VALUES (?, ?, ?, ?)'
  execute(db, sql, key, owner, JSON.stringify(value), Date.now())
}

function read(db: Db, key: string): string | null {
  return selectValue(db, 'SELECT data FROM cache_entries WHERE key = ?', key)
}
