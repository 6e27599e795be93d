import type { Platform } from '@shared/launch-values'
import type { Shell } from '@shell/api'

/** Opens the running meeting again; it never starts a new one. */
const LIVE_MEETING_ROUTE = '/record?tab=meeting&reattach=1'

export function dockBadgeFor(isRecording: boolean): string {
  return isRecording ? '●' : ''
}

export function setDockBadge(platform: Platform, dock: Shell['dock'], isRecording: boolean): void {
  if (platform !== 'darwin') return
  try {
    dock.setBadge(dockBadgeFor(isRecording))
  } catch {
    // The badge is decoration.
  }
}

/** A click while the person works in the window never moves its page. */
export function dockClickTarget({ meetingLive, windowInSight }: { meetingLive: boolean; windowInSight: boolean }) {
  return meetingLive && !windowInSight ? LIVE_MEETING_ROUTE : undefined
}
