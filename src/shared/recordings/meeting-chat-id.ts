/** The on-device chat that was held beside a meeting. By this id it is deleted with the meeting. */
export function localChatIdOfMeeting(meetingId: string): string {
  return `local:meeting:${meetingId}`
}
