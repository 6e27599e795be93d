/*
 * Types the requests that store and read chat sessions and their messages; a message belongs to
 * the session whose id it carries as `session_id`. The inputs are inferred from the schemas but
 * the row types are written out by hand, so a changed column has to be changed here as well.
 */
import type { IpcResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/local-chat'

export type NewLocalChatSession = z.infer<typeof schemas.newSession>
export type NewLocalChatMessage = z.infer<typeof schemas.newMessage>

export interface LocalChatSessionRow {
  id: string
  user_id: string
  title: string | null
  source_transcript_id: string | null
  model_used: string
  created_at: number
  updated_at: number
  /**
   * A number, not a boolean: `=== true` never matches it, so compare with 1.
   */
  synced_to_server: 0 | 1
  server_session_id: string | null
}

export interface LocalChatMessageRow {
  id: string
  session_id: string
  /**
   * Taken from the input type, so that a role added to the schema is allowed in stored rows too.
   */
  role: NewLocalChatMessage['role']
  content: string
  /**
   * Null is not 0, and both are falsy: compare with null to tell them apart.
   */
  tokens_in: number | null
  tokens_out: number | null
  created_at: number
}

/** Conversations with the on-device model. Another account's session counts as missing. */
export const localChat = {
  createSession:
    request<(session: NewLocalChatSession) => IpcResult<{ sessionId: string }>>('local-chat:create-session'),
  appendMessage:
    request<(message: NewLocalChatMessage) => { messageId: string } | { error: string }>('local-chat:append-message'),
  getSession: request<(sessionId: string) => LocalChatSessionRow | null>('local-chat:get-session'),
  /** The last changed first. */
  listSessionsForUser: request<(userId: string) => LocalChatSessionRow[]>('local-chat:list-sessions'),
  /** Oldest first. */
  listMessages: request<(sessionId: string) => LocalChatMessageRow[]>('local-chat:list-messages'),
  deleteMessage: request<(messageId: string) => void>('local-chat:delete-message'),
  deleteSession: request<(sessionId: string) => void>('local-chat:delete-session'),
}
