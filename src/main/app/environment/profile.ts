/** Which folder holds this run's data. It is settled before any file in it is opened. */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmdirSync, statfsSync, statSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import type { ProfileInfo } from '@bridge/namespaces/system'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { OWNER_ONLY_FOLDER } from '@main/files/whole-file'
import { getShell, getUserDataDir } from '@main/shell'
import { mainText } from '@main/strings'
import { createLogger } from '@node/log'
import { renameSyncWithRetry } from '@node/rename-with-retry'
import { AppError, errorCode, errorMessage, isDiskFull } from '@shared/errors'

const log = createLogger('userdata-migration')

/** With less, no window opens. Recordings can be deleted with little more. */
const ROOM_TO_START_BYTES = 1024 * 1024
/** The first start makes the browser's files. Without room for them, that shows windows of its own with errors. */
const ROOM_FOR_FIRST_START_BYTES = 32 * ROOM_TO_START_BYTES

const LEGACY_FOLDER_NAME = 'quorvel-desktop'

interface MigrationInput {
  appDataDir: string
  legacyDir: string
  currentDir: string
}

type MigrationOutcome =
  | { result: 'noop_neither_exists' | 'noop_only_current' }
  | { result: 'moved'; entriesMoved: number }
  | { result: 'skipped_both_exist'; legacyEntries: number; currentEntries: number }
  | { result: 'skipped_path_unsafe'; reason: string }
  | { result: 'error'; error: string }

/** A folder named on the command line wins. Otherwise a development run never touches the installed application's data. */
export function chooseProfile(namedFolder?: string): ProfileInfo {
  const { app } = getShell()
  const production = getUserDataDir()
  const isRedirected = !namedFolder && !app.isPackaged
  if (namedFolder || isRedirected) app.setFolder('userData', namedFolder ?? `${production}-dev`)
  else adoptLegacyFolder()
  return {
    devProfile: !app.isPackaged,
    userDataPath: getUserDataDir(),
    sessionDataPath: app.getFolder('sessionData'),
    ...(isRedirected && { redirectedFrom: production }),
  }
}

/** Makes the folder, for its owner alone. Returns a message for the person when nothing can be written there. */
export function findProfileProblem(): AppError | null {
  const folder = getUserDataDir()
  try {
    mkdirSync(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
    rmdirSync(mkdtempSync(join(folder, '.write-test-')))
    if (statSync(folder).uid === process.getuid?.()) chmodSync(folder, OWNER_ONLY_FOLDER)
    // A full disk may still take an empty folder, but neither the browser's files nor the database's log.
    const { bavail, bsize } = statfsSync(folder)
    const neededBytes = existsSync(join(folder, 'logs')) ? ROOM_TO_START_BYTES : ROOM_FOR_FIRST_START_BYTES
    if (bavail * bsize < neededBytes) throw new AppError('ENOSPC', 'Too little is free')
    return null
  } catch (cause) {
    const reason = isDiskFull(cause)
      ? mainText('diskFullDetail', { folder })
      : `It cannot write to its data folder ${folder} (${errorCode(cause) ?? errorMessage(cause)}). ` +
        'Give yourself the right to write there, or name another folder with --user-data-dir=DIR.'
    return new AppError('PROFILE_NOT_WRITABLE', reason, { cause })
  }
}

/**
 * Comes before the single-instance lock, which would make the new folder look used. Nothing moves under a
 * running instance for the same reason.
 */
function adoptLegacyFolder(): void {
  const appDataDir = getShell().app.getFolder('appData')
  const legacyDir = join(appDataDir, LEGACY_FOLDER_NAME)
  const { result, ...data } = migrateUserDataFolder({ appDataDir, legacyDir, currentDir: getUserDataDir() })
  if (result.startsWith('noop')) return
  const level = result === 'moved' ? 'info' : result === 'error' ? 'error' : 'warning'
  log.info(result, data)
  addBreadcrumb({ category: 'userdata-migration', message: result, level, data })
}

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
    renameSyncWithRetry(legacyDir, currentDir)
    return { result: 'moved', entriesMoved: legacyEntries }
  } catch (error) {
    return { result: 'error', error: errorMessage(error) }
  }
}
