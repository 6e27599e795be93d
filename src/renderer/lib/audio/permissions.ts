/*
 * Reads the microphone and screen permissions and reports a capture that lacks one it needs. Both
 * exports go through `readStatuses`, whose first successful call fixes the screen status that
 * later ones are compared with.
 */
import type { MediaAccessStatus } from '@bridge/namespaces/system'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { trackCaptureNoAudio } from '@renderer/lib/reports/recording'

type ScreenPermission = 'granted' | 'needs-restart' | 'missing'

export interface CapturePermissions {
  microphone: MediaAccessStatus
  screen: ScreenPermission
}

/**
 * Never overwritten once set: denied at first and granted later gives `needs-restart` on every
 * read while the grant lasts.
 */
let firstScreenStatus: MediaAccessStatus | undefined

export async function readStatuses(): Promise<CapturePermissions> {
  const [microphone, screen] = await Promise.all([
    desktop.system.checkMediaAccess('microphone'),
    desktop.system.checkMediaAccess('screen'),
  ])
  firstScreenStatus ??= screen
  return { microphone, screen: screenPermissionState(screen, firstScreenStatus) }
}

/** macOS applies the screen permission only to an application that starts after it was given. */
function screenPermissionState(now: MediaAccessStatus, atFirstRead: MediaAccessStatus): ScreenPermission {
  if (now !== 'granted') return 'missing'
  return atFirstRead === 'granted' ? 'granted' : 'needs-restart'
}

/** A capture that macOS has not permitted starts all the same, and is silent. */
export async function reportIfCapturePermissionsMissing(source: 'mic' | 'system' | 'both'): Promise<void> {
  const statuses = await readStatuses().catch(logFailure('[Capture] permissions could not be read:'))
  // A failed read says nothing about permissions, so nothing is reported.
  if (!statuses) return
  const lacksMicrophone = source !== 'system' && statuses.microphone !== 'granted'
  // `needs-restart` counts as lacking too, as the capture would still be silent.
  const lacksScreen = source !== 'mic' && statuses.screen !== 'granted'
  if (lacksMicrophone || lacksScreen) trackCaptureNoAudio(source, 'permission')
}
