import { isLockHeld, withLock } from '@renderer/lib/locks'
import { deferred } from '@shared/deferred'
import type { Unsubscribe } from '@shared/events'

const lockName = (meetingSessionId: string) => `meeting-video:${meetingSessionId}`

/** This window records or edits the video, until it calls the returned function or is gone. */
export function claimMeetingVideo(meetingSessionId: string): Unsubscribe {
  const { promise: released, resolve: release } = deferred()
  void withLock(lockName(meetingSessionId), () => released)
  return release
}

export function isMeetingVideoClaimed(meetingSessionId: string): Promise<boolean> {
  return isLockHeld(lockName(meetingSessionId))
}
