/** Moves a damaged database with its side files, and deletes them only after a month, if nothing in them was lost. */
import { existsSync, statSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { createLogger } from '@node/log'
import { renameSyncWithRetry } from '@node/rename-with-retry'
import { deleteOldKeptFiles, markRescued } from '@node/sqlite/kept-files'
import { schemaCopyPathOf } from '@node/sqlite/schema-table'

const log = createLogger('Database')

const SIDE_SUFFIXES = ['-wal', '-shm', schemaCopyPathOf('')]

/** A file that was set aside, and on which day. */
const SET_ASIDE = /^quorvel\.(?:corrupt|rebuild-failed)-(\d{4}-\d\d-\d\d)T[\d-]+Z\.db/

interface Quarantine {
  backupPath: string
  /** The suffixes that were moved, in order; '' is the main file. */
  moved: string[]
}

export function backupPathOf(dbPath: string, now: Date): string {
  return stampedPath(dbPath, 'corrupt', now)
}

/** Side files go first: left behind, they would be replayed into the fresh database. All move, or none. */
export function quarantineCorruptDatabase(dbPath: string, now: Date): Quarantine {
  const quarantine: Quarantine = { backupPath: backupPathOf(dbPath, now), moved: [] }
  try {
    for (const suffix of existing(dbPath, [...SIDE_SUFFIXES, ''])) {
      renameSyncWithRetry(dbPath + suffix, quarantine.backupPath + suffix)
      quarantine.moved.push(suffix)
    }
    return quarantine
  } catch (error) {
    putBack(dbPath, quarantine)
    throw error
  }
}

/** After a failed rebuild: sets the half-built database aside and puts the damaged one back. */
export function restoreQuarantine(dbPath: string, quarantine: Quarantine, now: Date): void {
  const asidePath = stampedPath(dbPath, 'rebuild-failed', now)
  try {
    for (const suffix of existing(dbPath, ['', ...SIDE_SUFFIXES]))
      renameSyncWithRetry(dbPath + suffix, asidePath + suffix)
    // It held only copies.
    markRescued(asidePath)
  } catch (error) {
    log.error('could not move the half-built database aside:', error)
    return
  }
  putBack(dbPath, quarantine)
}

export function deleteOldQuarantines(folder: string): void {
  deleteOldKeptFiles(folder, Date.now(), (name) => Date.parse(name.match(SET_ASIDE)?.[1] ?? ''))
}

/** Sizes and times of the database's files, for the log. */
export function describeDatabaseFiles(dbPath: string): Record<string, number | string | false> {
  const facts: Record<string, number | string | false> = {}
  for (const suffix of ['', ...SIDE_SUFFIXES]) {
    const label = suffix.slice(1) || 'db'
    try {
      const { size, mtime } = statSync(dbPath + suffix)
      facts[`${label}Bytes`] = size
      facts[`${label}Modified`] = mtime.toISOString()
    } catch {
      facts[`${label}Exists`] = false
    }
  }
  return facts
}

function putBack(dbPath: string, { backupPath, moved }: Quarantine): void {
  for (const suffix of moved.toReversed()) {
    try {
      renameSyncWithRetry(backupPath + suffix, dbPath + suffix)
    } catch (error) {
      log.error('could not put the kept database back:', error)
    }
  }
}

function existing(path: string, suffixes: string[]): string[] {
  return suffixes.filter((suffix) => existsSync(path + suffix))
}

function stampedPath(dbPath: string, kind: string, now: Date): string {
  return join(dirname(dbPath), `${basename(dbPath, '.db')}.${kind}-${now.toISOString().replace(/[:.]/g, '-')}.db`)
}
