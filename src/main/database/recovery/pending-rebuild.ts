/**
 * A marker beside the database, from before the first file is moved until the last row is copied. It holds the time
 * that names the kept file, so the next start can continue wherever this one stopped.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

export function markRebuildPending(dbPath: string, startedAt: Date): void {
  writeFileSync(markerOf(dbPath), startedAt.toISOString(), { flush: true })
}

/** Returns when the unfinished rebuild began, or null when there is none. */
export function readPendingRebuild(dbPath: string): Date | null {
  if (!existsSync(markerOf(dbPath))) return null
  const startedAt = new Date(readFileSync(markerOf(dbPath), 'utf8'))
  // A marker that was not written whole: nothing had been moved yet.
  return Number.isNaN(startedAt.getTime()) ? null : startedAt
}

export function clearPendingRebuild(dbPath: string): void {
  rmSync(markerOf(dbPath), { force: true })
}

function markerOf(dbPath: string): string {
  return `${dbPath}.rebuilding`
}
