import { planned } from '../operations'

export const meetingChat = {
  loadMessages: planned.request('meeting-chat:load-messages'),
  saveMessage: planned.request('meeting-chat:save-message'),
  deleteMessage: planned.request('meeting-chat:delete-message'),
  clearMessages: planned.request('meeting-chat:clear-messages'),
}
