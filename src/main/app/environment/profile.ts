/** Which folder holds this run's data. It is settled before any file in it is opened. */
import { chmodSync, mkdirSync, mkdtempSync, rmdirSync, statfsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { ProfileInfo } from '@bridge/namespaces/system'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { OWNER_ONLY_FOLDER } from '@main/files/whole-file'
import { getShell, getUserDataDir } from '@main/shell'
import { createLogger } from '@node/log'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { migrateUserDataFolder } from './legacy-folder'

const log = createLogger('userdata-migration')

/** With less, no window opens. Recordings can be deleted with little more. */
const ROOM_TO_START_BYTES = 1024 * 1024

const LEGACY_FOLDER_NAME = 'quorvel-desktop'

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

/** Makes the folder, for its owner alone, and throws a message for the person when nothing can be written there. */
export function assertProfileWritable(): void {
  const folder = getUserDataDir()
  try {
    mkdirSync(folder, { recursive: true, mode: OWNER_ONLY_FOLDER })
    rmdirSync(mkdtempSync(join(folder, '.write-test-')))
    // A full disk still takes an empty folder, but neither the browser's files nor the database's log.
    const { bavail, bsize } = statfsSync(folder)
    if (bavail * bsize < ROOM_TO_START_BYTES) throw new AppError('ENOSPC', 'The disk is full')
    if (statSync(folder).uid === process.getuid?.()) chmodSync(folder, OWNER_ONLY_FOLDER)
  } catch (cause) {
    throw new AppError(
      'PROFILE_NOT_WRITABLE',
      `It cannot write to its data folder ${folder} (${errorCode(cause) ?? errorMessage(cause)}). ` +
        'Give yourself the right to write there, free some space, or name another folder with --user-data-dir=DIR.',
      { cause },
    )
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
  log.info(`${result}`, data)
  addBreadcrumb({ category: 'userdata-migration', message: result, level, data })
}
