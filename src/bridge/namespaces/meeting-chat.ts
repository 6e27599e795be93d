import { request } from '../operations'

export interface MeetingChatMessageRow {
  id: string
  role: string
  content: string
  created_at: number
}

/** The questions and answers beside a meeting, under the same key as its notes. */
export const meetingChat = {
  /** Oldest first. */
  loadMessages: request<(key: string) => MeetingChatMessageRow[]>('meeting-chat:load-messages'),
  /** Replaces a message with the same id. */
  saveMessage:
    request<(key: string, messageId: string, role: string, content: string) => { saved: true }>(
      'meeting-chat:save-message',
    ),
  deleteMessage: request<(key: string, messageId: string) => void>('meeting-chat:delete-message'),
  clearMessages: request<(key: string) => void>('meeting-chat:clear-messages'),
}
