const PREFIX = 'local:meeting:'

/** The chat that was held beside a meeting and is kept on this computer. By this id it is deleted with the meeting. */
export function localChatIdOfMeeting(meetingId: string): string {
  return PREFIX + meetingId
}

export function isChatOfMeeting(chatId: string): boolean {
  return chatId.startsWith(PREFIX)
}

export function meetingOfLocalChat(chatId: string): string | null {
  return isChatOfMeeting(chatId) ? chatId.slice(PREFIX.length) : null
}
