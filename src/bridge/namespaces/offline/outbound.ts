/**
 * Chats, prompts and folders: a page changes the copy on this computer, and the change goes to the cloud later. Our own
 * pages don't use these: they change the account itself, by the requests of `lib/ai` and `lib/collections`.
 */
import type { UserId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import type * as z from 'zod'
import { push, request } from '../../operations'
import type * as schemas from '../../schemas/outbound'

/**
 * A chat and its messages are separate entities, which is why `offlineChat` has an upsert and a
 * delete for each.
 */
export type OutboundEntityType = 'ai_chat_session' | 'ai_chat_message' | 'prompt' | 'folder'

/**
 * The typed requests below offer one `upsert` where this type tells `create` and `update` apart.
 */
export type OutboundOpType = 'create' | 'update' | 'delete'

/**
 * Pushed by `onCountsChanged` together with a `userId`, so a listener can tell whose counts they
 * are. The `pushed` and `failed` of `onDrainComplete` belong to that event and are not these
 * totals.
 */
export interface OutboundCounts {
  pending: number
  sending: number
  done: number
  failed: number
}

/**
 * A success means that the change is queued, not that the cloud has it. The reply holds the id of
 * the operation, not the row that was written.
 */
export type Queued = IpcResult<{ opId: string }>

/**
 * The argument types are inferred from the schemas, so a changed schema changes these signatures
 * too. The import is type-only and loads no schema code here. `syncPulled` replies with a plain
 * `IpcResult`, because it yields no operation id, unlike the four requests above it.
 */
export const offlineChat = {
  upsertSession: request<(session: z.infer<typeof schemas.chatRow>) => Queued>('offline:chat:upsert-session'),
  upsertMessage: request<(message: z.infer<typeof schemas.messageRow>) => Queued>('offline:chat:upsert-message'),
  deleteSession: request<(chat: z.infer<typeof schemas.deletedChat>) => Queued>('offline:chat:delete-session'),
  deleteMessage: request<(message: z.infer<typeof schemas.deletedMessage>) => Queued>('offline:chat:delete-message'),
  syncPulled: request<(pulled: z.infer<typeof schemas.pulledChats>) => IpcResult>('offline:chat:sync-pulled'),
}

export const offlinePrompts = {
  upsert: request<(prompt: z.infer<typeof schemas.promptRow>) => Queued>('offline:prompts:upsert'),
  delete: request<(prompt: z.infer<typeof schemas.deletedPrompt>) => Queued>('offline:prompts:delete'),
  syncPulled: request<(pulled: z.infer<typeof schemas.pulledPrompts>) => IpcResult>('offline:prompts:sync-pulled'),
}

/**
 * Has the same three members as `offlinePrompts`, but with schemas and channels of its own, so a
 * change to one doesn't carry over to the other.
 */
export const offlineFolders = {
  upsert: request<(folder: z.infer<typeof schemas.folderRow>) => Queued>('offline:folders:upsert'),
  delete: request<(folder: z.infer<typeof schemas.deletedFolder>) => Queued>('offline:folders:delete'),
  syncPulled: request<(pulled: z.infer<typeof schemas.pulledFolders>) => IpcResult>('offline:folders:sync-pulled'),
}

/** The part of `offline.queue` for changes whose copy the page keeps itself. */
export const outboundQueue = {
  enqueue: request<(operation: z.infer<typeof schemas.operation>) => Queued>('offline:queue:enqueue'),
  markDone: request<(operation: z.infer<typeof schemas.doneOperation>) => IpcResult>('offline:queue:mark-done'),
  markFailed: request<(operation: z.infer<typeof schemas.failedOperation>) => IpcResult>('offline:queue:mark-failed'),
  onDrainStarted: push.disposer<[drain: { userId: UserId; count: number }]>('offline:queue:drain-started'),
  onDrainComplete:
    push.disposer<[drain: { userId: UserId; pushed: number; failed: number }]>('offline:queue:drain-complete'),
  onCountsChanged: push.disposer<[counts: OutboundCounts & { userId: UserId }]>('offline:queue:counts-changed'),
}
