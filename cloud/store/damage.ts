import { existsSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { isCorruptDatabaseError } from '@node/sqlite/errors'
import { findHeaderDamage } from '@node/sqlite/header'
import { findLogDamage } from '@node/sqlite/write-ahead-log'
import { DAY } from '@shared/time/durations'
import Database from 'better-sqlite3'
import { readAccountsCopy } from './accounts-copy'

/** The application's first window waits for the check, so a larger store is read whole only after a query has failed. */
const FULL_CHECK_UP_TO_BYTES = 16 * 1024 * 1024
const SIGN_IN_TABLES = ['migrations', 'service_values', 'users', 'auth_sessions']

/** Above this size the check would slow every start, so it runs once a day. */
const ALWAYS_CHECK_UP_TO_BYTES = 1024 * 1024

const markerOf = (path: string) => `${path}.check`
const lastCheckOf = (path: string) => `${path}.checked`

export function requestFullCheck(path: string): void {
  writeFileSync(markerOf(path), '')
}

/** Throws what is no sign of damage, such as a missing permission. */
export function isStoreDamaged(path: string): boolean {
  const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
  if (size === 0) return readAccountsCopy(dirname(path)).length > 0

  if (findHeaderDamage(path) || findLogDamage(path)) return true
  const database = new Database(path)
  try {
    const isFull = isFullCheckDue(path, size)
    const tables = database.prepare<[], string>('SELECT name FROM sqlite_schema').pluck().all()
    const scopes = isFull ? ['1'] : SIGN_IN_TABLES.filter((table) => tables.includes(table))
    if (scopes.some((scope) => database.pragma(`integrity_check(${scope})`, { simple: true }) !== 'ok')) return true
    rmSync(markerOf(path), { force: true })
    if (isFull && size > ALWAYS_CHECK_UP_TO_BYTES) writeFileSync(lastCheckOf(path), '')
    return false
  } catch (error) {
    if (isCorruptDatabaseError(error)) return true
    throw error
  } finally {
    database.close()
  }
}

function isFullCheckDue(path: string, size: number): boolean {
  if (size <= ALWAYS_CHECK_UP_TO_BYTES || existsSync(markerOf(path))) return true
  const checkedAt = statSync(lastCheckOf(path), { throwIfNoEntry: false })?.mtimeMs ?? 0
  return size <= FULL_CHECK_UP_TO_BYTES && Math.abs(Date.now() - checkedAt) > DAY
}
