import { update } from '@bridge/namespaces/update'
import { showNotification } from '@main/notifications'
import { isBusy } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import { errorCode, errorMessage } from '@shared/errors'
import type { Updater } from './updater'

const log = createLogger('AutoUpdater')

const SIGNS = [
  'net::err',
  '404',
  'no published versions',
  'enotfound',
  'econnrefused',
  'enoent',
  'cannot find latest',
  'latest.yml',
  'httperror: 403',
]

/** Tells the main window and the log what the updater does, and the person, once, of each version that is ready. */
export function announceUpdates(updater: Updater): void {
  let notifiedVersion: string | null = null

  updater.on('checking', () => safeSend(getMainWindow(), update.onChecking))
  updater.on('available', (version) => safeSend(getMainWindow(), update.onAvailable, { version }))
  updater.on('progress', (percent) => safeSend(getMainWindow(), update.onProgress, { percent }))
  updater.on('not-available', announceNoUpdate)
  updater.on('error', announceError)
  updater.on('downloaded', (downloaded) => {
    const { version } = downloaded
    log.info(`Update downloaded: v${version}`)
    safeSend(getMainWindow(), update.onDownloaded, downloaded)
    // During a meeting the screen may be shared; the offer comes when it is saved.
    if (version === notifiedVersion || isBusy()) return
    notifiedVersion = version
    showNotification(mainText('updateAvailableTitle'), mainText('updateReadyNotice', { version }), {
      type: 'updateAvailable',
    })
  })
}

function announceNoUpdate(): void {
  safeSend(getMainWindow(), update.onNotAvailable, { version: getShell().app.version })
}

function announceError(error: unknown): void {
  const message = errorMessage(error)
  if (isUpdateCheckNotAvailableError(error)) {
    log.info('No updates available (benign):', message)
    announceNoUpdate()
    return
  }
  log.error('Error:', message)
  if (error instanceof Error) log.error('Stack:', error.stack)
  safeSend(getMainWindow(), update.onError, { message })
}

/** Being offline, or a feed without a release, is no failure to show: it means that there is no update. */
function isUpdateCheckNotAvailableError(error: unknown): boolean {
  const message = errorMessage(error).toLowerCase()
  return errorCode(error) === 'UPDATE_FEED_UNAVAILABLE' || SIGNS.some((sign) => message.includes(sign))
}
