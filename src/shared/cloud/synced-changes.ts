import type { Milliseconds } from '../time/durations'
import type { SyncScope } from './transcripts'

/** What computers keep a copy of, to read and change it without a network. */
export type SyncedEntity = 'ai_chat_session' | 'ai_chat_message' | 'prompt' | 'folder'

/** Of every row that is sent back. Times are ms since the epoch. */
interface CloudMarks {
  server_id: string
  synced_at: number
}

export interface SyncedChat extends CloudMarks {
  id: string
  title: string
  model: string
  /** Null for a chat about several recordings. */
  transcript_id: string | null
  sync_scope: SyncScope
  created_at: number
  updated_at: number
}

export interface SyncedMessage extends CloudMarks {
  id: string
  session_id: string
  role: 'user' | 'assistant' | 'system'
  content: string
  created_at: number
}

export interface SyncedPrompt extends CloudMarks {
  id: string
  title: string
  body: string
  tags: string[]
  is_favorite: boolean
  usage_count: number
  created_at: number
  updated_at: number
}

export interface SyncedFolder extends CloudMarks {
  id: string
  name: string
  color: string | null
  created_at: number
  updated_at: number
}

interface RemovedRow {
  id: string
  deleted: true
}

export type SyncedRow = SyncedChat | SyncedMessage | SyncedPrompt | SyncedFolder | RemovedRow

/** A person's change. Sent again, it changes nothing more. */
export interface SyncOperation {
  opId: string
  entityType: SyncedEntity
  entityId: string
  opType: 'create' | 'update' | 'delete'
  /** The whole row, unless it is deleted. */
  payload: unknown
  /** When the person made it: the latest change wins, in whatever order they arrive. */
  changedAt: number
}

/** `POST /sync/ai-chat/push`, `/sync/prompts/push` and `/sync/folders/push` take `{ ops }`. */
export interface PushReply {
  /** An operation without a result could not be applied yet, like a message whose chat is still to come. */
  results: PushResult[]
}

export interface PushResult {
  opId: string
  /** `conflict`: what the service has is newer, and stays. */
  status: 'ok' | 'conflict'
  /** What the service has now. */
  value: SyncedRow
}

/** `GET /sync/ai-chat/since/:ms`, `/sync/prompts/since/:ms` and `/sync/folders/since/:ms`: what has changed since. */
export interface PullReply {
  items: SyncedRow[]
  /** Of chats. */
  messages?: SyncedRow[]
  serverVersion: string
  /** The service's clock. Ask again from a few seconds before it. */
  serverNow: Milliseconds
}
