import { desktop } from '@renderer/lib/desktop'

/** Does not wait and never throws. */
export function closeMeetingRow(meetingSessionId: string): void {
  desktop.meeting.stop(meetingSessionId).catch((error: unknown) => {
    console.warn('[Meeting] meeting:stop could not close the meeting row:', meetingSessionId, error)
  })
}
