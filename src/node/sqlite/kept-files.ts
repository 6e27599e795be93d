/** The damaged databases that a repair keeps beside the new one. */
import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { createLogger } from '@node/log'
import { DAY, type Milliseconds } from '@shared/time/durations'

const log = createLogger('Database')

/** Long enough to look for what a repair has lost. */
const KEPT_MS = 30 * DAY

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
    for (const name of readdirSync(folder)) {
      if (now - readKeptAt(name) > KEPT_MS) rmSync(join(folder, name), { force: true })
    }
  } catch (error) {
    log.warn('a damaged database that was kept could not be deleted:', error)
  }
}
