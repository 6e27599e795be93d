import { planned } from '../operations'

export const localChat = {
  createSession: planned.request('local-chat:create-session'),
  appendMessage: planned.request('local-chat:append-message'),
  getSession: planned.request('local-chat:get-session'),
  listSessionsForUser: planned.request('local-chat:list-sessions'),
  listMessages: planned.request('local-chat:list-messages'),
  deleteSession: planned.request('local-chat:delete-session'),
}
