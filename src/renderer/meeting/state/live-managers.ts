/** A page has two recording managers, and each has one listener. These rules keep a running meeting's for itself. */

import type { CaptureStatus } from '@renderer/lib/live/capture-state'

/** `offline` records on this computer. */
export type CaptureManagerId = 'cloud' | 'offline'

interface MeetingOwnership {
  meetingActive: boolean
  meetingManager: CaptureManagerId
}

interface LiveHandlerInstall extends Record<CaptureManagerId, boolean> {
  reason: 'no-meeting' | `meeting-owns-${CaptureManagerId}`
}

export function meetingManagerFor(isOfflineMode: boolean): CaptureManagerId {
  return isOfflineMode ? 'offline' : 'cloud'
}

export function isCapturingStatus(status: CaptureStatus): boolean {
  return status === 'connecting' || status === 'recording' || status === 'paused'
}

/** The managers that a live recording's view may listen to. */
export function resolveLiveHandlerInstall({ meetingActive, meetingManager }: MeetingOwnership): LiveHandlerInstall {
  if (!meetingActive) return { cloud: true, offline: true, reason: 'no-meeting' }
  return {
    cloud: meetingManager !== 'cloud',
    offline: meetingManager !== 'offline',
    reason: `meeting-owns-${meetingManager}`,
  }
}

interface LiveControlInput extends MeetingOwnership {
  cloudStatus: CaptureStatus
  offlineStatus: CaptureStatus
  picked: CaptureManagerId
}

/** The manager that a live recording's controls drive: the picked one, unless only the other captures. */
export function resolveLiveControlManager(input: LiveControlInput): CaptureManagerId {
  const { picked } = input
  const other = picked === 'cloud' ? 'offline' : 'cloud'
  const isFree = resolveLiveHandlerInstall(input)
  const captures = (id: CaptureManagerId) => isFree[id] && isCapturingStatus(input[`${id}Status`])
  return !captures(picked) && captures(other) ? other : picked
}
