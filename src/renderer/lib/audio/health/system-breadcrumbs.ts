/** What the computer did around a recording. It only explains a failure afterwards, and never raises one. */

import { desktop } from '@renderer/lib/desktop'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Unsubscribe } from '@shared/events'
import type { Milliseconds } from '@shared/time/durations'

export type LockState = 'locked' | 'unlocked'

/**
 * Records each power event the desktop reports, but hands on only the locking and unlocking of the
 * screen. The elapsed time comes as a function because it has to be read when the event arrives,
 * not when the listener is attached.
 */
export function attachPowerMonitorBreadcrumbs(
  elapsedMs: () => Milliseconds,
  onLockChange: (state: LockState) => void,
): Unsubscribe {
  return desktop.powerMonitor.subscribe(({ event, at }) => {
    console.info('[Recording] powerMonitor event:', event, at)
    recordingBreadcrumb(`powerMonitor: ${event}`, { event, elapsedMs: elapsedMs() })
    if (event === 'lock-screen') onLockChange('locked')
    if (event === 'unlock-screen') onLockChange('unlocked')
  })
}

export function attachVisibilityBreadcrumbs(elapsedMs: () => Milliseconds): Unsubscribe {
  const onChange = () =>
    recordingBreadcrumb('document.visibilitychange', { state: document.visibilityState, elapsedMs: elapsedMs() })
  // Both calls need the same function object, since removeEventListener finds a listener by
  // identity.
  document.addEventListener('visibilitychange', onChange)
  return () => document.removeEventListener('visibilitychange', onChange)
}
