/** The system's permissions for the microphone and the screen. Linux has none. */

import type { MediaAccessStatus, MediaKind } from '@bridge/namespaces/system'
import { createLogger } from '@node/log'
import type { Platform } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'

const log = createLogger('Permissions')

const SCREEN_REQUEST_TIMEOUT_MS = 5 * SECOND

/**
 * `unknown` is left out, as it is the result for an answer that matches none of these.
 */
const STATUSES: MediaAccessStatus[] = ['not-determined', 'granted', 'denied', 'restricted']

/**
 * This table also decides which permissions exist: a platform and kind without a link count as
 * granted and are never asked about. Adding a link therefore changes the status that is read, not
 * just the settings button.
 */
const PRIVACY_LINKS: Partial<Record<Platform, Partial<Record<MediaKind, string>>>> = {
  darwin: {
    screen: 'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture',
    microphone: 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone',
  },
  win32: { microphone: 'ms-settings:privacy-microphone' },
}

export interface MediaAccessApi {
  getStatus(kind: MediaKind): Promise<string>
  /** Shows the system's question, and resolves with the answer. */
  askForMicrophone(): Promise<boolean>
  /** Makes the system take note that this application wants the screen. */
  askForScreen(): Promise<unknown>
}

export async function mediaAccessStatus(
  platform: Platform,
  kind: MediaKind,
  api: MediaAccessApi,
): Promise<MediaAccessStatus> {
  if (!PRIVACY_LINKS[platform]?.[kind]) return 'granted'
  // A failed question becomes null, which matches no known status and so reads `unknown` instead
  // of rejecting.
  const status = await api.getStatus(kind).catch(() => null)
  return STATUSES.find((known) => known === status) ?? 'unknown'
}

export async function requestMicrophoneAccess(platform: Platform, api: MediaAccessApi): Promise<boolean> {
  // Other platforms have no question to show, so true here means that nothing stops the caller
  // from trying, not that a permission was read.
  if (platform !== 'darwin') return true
  log.info('Requesting microphone access on macOS...')
  // A question that fails counts as a refusal, and the log line below then says `denied` as well.
  const isGranted = await api.askForMicrophone().catch(() => false)
  log.info(`microphone access ${isGranted ? 'granted' : 'denied'}`)
  return isGranted
}

export async function requestScreenAccess(
  platform: Platform,
  api: MediaAccessApi,
  timeoutMs = SCREEN_REQUEST_TIMEOUT_MS,
): Promise<'skipped' | 'requested' | 'failed' | 'timed-out'> {
  if (platform !== 'darwin') return 'skipped'
  // Both outcomes become plain values, so a request that fails after the time limit causes no
  // unhandled rejection.
  const asking = api.askForScreen().then(
    () => 'requested' as const,
    () => 'failed' as const,
  )
  // Once it has settled in time, the promise is returned for its value. At the limit the request
  // is not cancelled, only no longer waited for.
  return (await settlesWithin(asking, timeoutMs)) ? asking : 'timed-out'
}

/** False where the system has no such pane. */
export async function openPrivacySettings(
  platform: Platform,
  pane: MediaKind,
  api: MediaAccessApi,
  openUrl: (url: string) => Promise<void>,
): Promise<boolean> {
  const link = PRIVACY_LINKS[platform]?.[pane]
  if (!link) return false
  // The microphone is set to `granted` without a look, which skips the request below. Only the
  // screen pane needs the application to have asked first in order to be listed.
  const status = pane === 'screen' ? await mediaAccessStatus(platform, pane, api) : 'granted'
  if (status !== 'granted') {
    log.info(`Screen Recording is ${status}; requesting it so macOS lists the app...`)
    // The outcome is only logged. Even after `failed` or `timed-out`, a wait of at most five
    // seconds by default, the settings still open.
    log.info(`Screen Recording request ${await requestScreenAccess(platform, api)}`)
  }
  await openUrl(link)
  return true
}
