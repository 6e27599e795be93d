/** The damaged databases that a repair keeps beside the new one. */
import { existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createLogger } from '@node/log'
import { DAY, type Milliseconds } from '@shared/time/durations'

const log = createLogger('Database')

/** Long enough to look for what a repair has lost. */
const KEPT_MS = 30 * DAY

/** Its name comes after those of the database's side files. */
const markerOf = (databasePath: string) => `${databasePath}.whole`

/** All that was in this kept database is in the new one. Any other is never deleted. */
export function markRescued(databasePath: string): void {
  try {
    writeFileSync(markerOf(databasePath), '')
  } catch (error) {
    log.warn('a damaged database will be kept for good:', error)
  }
}

/**
 * What a person has deleted since is still in them. `readKeptAt` finds in a file's name when it was set aside, and returns
 * NaN for any other file.
 */
export function deleteOldKeptFiles(
  folder: string,
  now: Milliseconds,
  readKeptAt: (name: string) => Milliseconds,
): void {
  try {
    // The marker of each goes last.
    for (const name of readdirSync(folder).sort()) {
      const isRescued = existsSync(markerOf(join(folder, name.replace(/\.db.*$/, '.db'))))
      // The clock may have been years ahead.
      if (isRescued && Math.abs(now - readKeptAt(name)) > KEPT_MS) rmSync(join(folder, name), { force: true })
    }
  } catch (error) {
    log.warn('a damaged database that was kept could not be deleted:', error)
  }
}
