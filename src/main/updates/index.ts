/** An installed copy keeps itself up to date. Development runs and store builds never do. */

import type { UpdateCheckResult } from '@bridge/namespaces/update'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { listTranscribeJobsByStatus } from '@main/database/local/transcribe-queue'
import { hasRunningUpload } from '@main/database/uploads/upload-queue'
import type { Stop } from '@main/lifecycle'
import { getShell } from '@main/shell'
import { isMainWindowInView } from '@main/window/main-window'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { showCheckResult } from './dialogs'
import { checkInstalledBundle } from './installed-bundle'
import { OtherCopyGuard } from './other-copy'
import { InstalledVersions } from './package/installed-versions'
import { readRelease } from './package/release'
import { UpdateService } from './update-service'
import { Updater } from './updater'

const log = createLogger('AutoUpdater')

interface Needs {
  /** Whether this computer transcribes, writes or downloads for the person. */
  isWorking(): boolean
}

let service: UpdateService | null = null
let isWorkUnderWay = () => false
let isMenuCheckOpen = false

export function startUpdates({ isWorking }: Needs): Stop | undefined {
  isWorkUnderWay = () => isWorking() || hasRunningUpload(getDatabase())
  const { app } = getShell()
  const appPath = app.getFolder('application')
  const release = app.isPackaged && !app.isMacAppStore && !app.isWindowsStore ? readRelease(appPath) : null
  service = null
  if (!release) return

  const versions = new InstalledVersions(appPath)
  const checkBundle = () => checkInstalledBundle({ platform: app.platform, appPath, ourTeamId: release.appleTeamId })
  const isTranscribingFile = () => isCertain(() => listTranscribeJobsByStatus(getDatabase(), ['running']).length > 0)
  service = new UpdateService(new Updater(release, versions), new OtherCopyGuard(checkBundle), isTranscribingFile)
  runInBackground('[AutoUpdater] Deleting old versions', () => versions.sweep(release.version))
  return service.start()
}

/** The check of the tray and the menu bar, which ends in a dialog. */
export function runTrayUpdateCheck(): void {
  if (isMenuCheckOpen) return
  isMenuCheckOpen = true
  runInBackground('[AutoUpdater] The update check', async () => {
    try {
      const result = await checkForUpdatesManual()
      if (await showCheckResult(result, service?.downloadedVersion ?? null)) service?.installAndRestart()
    } finally {
      isMenuCheckOpen = false
    }
  })
}

/**
 * Closing the window only hides it, so a waiting update might never see a quit. It is installed when the person
 * opens the application again, unless that would cut off work that they may have come to look at. True when it has
 * begun, and the second launch must do nothing else.
 */
export function installUpdateOnReopen({ hasDeepLink }: { hasDeepLink: boolean }): boolean {
  return !hasDeepLink && !isMainWindowInView() && !isCertain(isWorkUnderWay) && service?.installAndRestart() === true
}

/** A database that can't be read must keep neither the update nor the window away. */
function isCertain(isAtWork: () => boolean): boolean {
  try {
    return isAtWork()
  } catch (error) {
    log.warn('Whether something is at work is not known:', errorMessage(error))
    return false
  }
}

async function checkForUpdatesManual(): Promise<UpdateCheckResult> {
  const { app } = getShell()
  const refusal = (error: string) => ({ updateAvailable: false, error })
  if (app.isMacAppStore) return refusal(FAILURE_SENTENCES.updateByMacStore)
  if (app.isWindowsStore) return refusal(FAILURE_SENTENCES.updateByMicrosoftStore)
  return service?.checkManually() ?? refusal(FAILURE_SENTENCES.updateElsewhere)
}
