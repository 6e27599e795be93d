import { existsSync, readdirSync, renameSync, rmdirSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { errorMessage } from '@shared/errors'

export interface MigrationInput {
  appDataDir: string
  legacyDir: string
  currentDir: string
}

export type MigrationOutcome =
  | { result: 'noop_neither_exists' | 'noop_only_current' }
  | { result: 'moved'; entriesMoved: number }
  | { result: 'skipped_both_exist'; legacyEntries: number; currentEntries: number }
  | { result: 'skipped_path_unsafe'; reason: string }
  | { result: 'error'; error: string }

/** Moves the user-data folder of an earlier build to its present name. It never merges, overwrites or throws. */
export function migrateUserDataFolder({ appDataDir, legacyDir, currentDir }: MigrationInput): MigrationOutcome {
  for (const [name, path] of Object.entries({ legacy: legacyDir, current: currentDir })) {
    if (dirname(resolve(path)) !== resolve(appDataDir)) {
      const reason = `${name} path '${path}' is not a direct child of appData '${appDataDir}'`
      return { result: 'skipped_path_unsafe', reason }
    }
  }
  try {
    const hasCurrent = existsSync(currentDir)
    if (!existsSync(legacyDir)) return { result: hasCurrent ? 'noop_only_current' : 'noop_neither_exists' }
    const legacyEntries = readdirSync(legacyDir).length
    const currentEntries = hasCurrent ? readdirSync(currentDir).length : 0
    if (currentEntries > 0) return { result: 'skipped_both_exist', legacyEntries, currentEntries }
    if (hasCurrent) rmdirSync(currentDir)
    renameSync(legacyDir, currentDir)
    return { result: 'moved', entriesMoved: legacyEntries }
  } catch (error) {
    return { result: 'error', error: errorMessage(error) }
  }
}
