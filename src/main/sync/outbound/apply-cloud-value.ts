/** Writes what the cloud sent into the copies of chats, prompts and folders. */
import { cloudItems } from '@bridge/schemas/outbound'
import { applyPulledSessions } from '@main/database/offline-first/cached-chats'
import { applyPulledFolders } from '@main/database/offline-first/cached-folders'
import { applyPulledPrompts } from '@main/database/offline-first/cached-prompts'
import type { OutboundEntityType } from '@main/database/offline-first/outbound-operations'
import type { Db } from '@main/database/statements'
import type { UserId } from '@shared/ids'
import { isRecord } from '@shared/json'

export type PulledEntity = 'aiChat' | 'prompts' | 'folders'

/** Returns how many of the items it could read. */
type Apply = (db: Db, userId: UserId, items: unknown) => number

const APPLY: Record<OutboundEntityType, Apply> = {
  ai_chat_session(db, userId, items) {
    const chats = cloudItems.ai_chat_session.parse(items)
    applyPulledSessions(db, userId, chats, [])
    return chats.length
  },
  ai_chat_message(db, userId, items) {
    const messages = cloudItems.ai_chat_message.parse(items)
    applyPulledSessions(db, userId, [], messages)
    return messages.length
  },
  prompt(db, userId, items) {
    const prompts = cloudItems.prompt.parse(items)
    applyPulledPrompts(db, userId, prompts)
    return prompts.length
  },
  folder(db, userId, items) {
    const folders = cloudItems.folder.parse(items)
    applyPulledFolders(db, userId, folders)
    return folders.length
  },
}

/** Of one operation's answer, which need not carry a value. Its level may be older than what the person chose meanwhile. */
export function applyServerValueLocally(db: Db, userId: UserId, type: OutboundEntityType, value: unknown): void {
  if (isRecord(value)) APPLY[type](db, userId, [{ ...value, sync_scope: undefined }])
}

/** Returns how many items there were. */
export function applyPull(db: Db, userId: UserId, entity: PulledEntity, reply: unknown): number {
  const { items, messages } = isRecord(reply) ? reply : {}
  const apply = (type: OutboundEntityType, list: unknown) => (Array.isArray(list) ? APPLY[type](db, userId, list) : 0)
  if (entity === 'prompts') return apply('prompt', items)
  if (entity === 'folders') return apply('folder', items)
  return apply('ai_chat_session', items) + apply('ai_chat_message', messages)
}
