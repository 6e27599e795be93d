const PREFIX = 'local:meeting:'

/** The on-device chat that was held beside a meeting. By this id it is deleted with the meeting. */
export function localChatIdOfMeeting(meetingId: string): string {
  return PREFIX + meetingId
}

export function isChatOfMeeting(chatId: string): boolean {
  return chatId.startsWith(PREFIX)
}
