import { lenientArray } from '@shared/schemas'
import * as z from 'zod'
import { id, userId } from './common'

const time = z.number().optional()
const text = z.string().optional()

/** What every row has that is kept here and in the cloud. Times are ms since the epoch. */
const row = {
  id,
  server_id: z.string().nullish(),
  created_at: time,
  updated_at: time,
  synced_at: z.number().nullish(),
}
const chat = { ...row, title: text, model: text, transcript_id: z.string().nullish() }
const { updated_at: _, ...messageTimes } = row
const message = { ...messageTimes, session_id: id, role: z.enum(['user', 'assistant', 'system']), content: z.string() }
const prompt = {
  ...row,
  title: text,
  body: text,
  tags: z.array(z.string()).optional(),
  is_favorite: z.union([z.boolean(), z.literal([0, 1]).transform(Boolean)]).optional(),
  usage_count: z.number().optional(),
}
const folder = { ...row, name: text, color: z.string().nullish() }

/** The cloud removed it. */
const removed = z.object({ id, deleted: z.literal(true) })

export const chatRow = z.object({ ...chat, user_id: userId })
export const messageRow = z.object({ ...message, user_id: userId })
export const promptRow = z.object({ ...prompt, user_id: userId })
export const folderRow = z.object({ ...folder, user_id: userId })

export const deletedChat = z.object({ userId, sessionId: id })
export const deletedMessage = z.object({ userId, messageId: id })
export const deletedPrompt = z.object({ userId, promptId: id })
export const deletedFolder = z.object({ userId, folderId: id })

/** What the cloud sends of each kind. An item that does not fit is left out, or it would keep back all the others. */
export const cloudItems = {
  ai_chat_session: lenientArray(z.union([removed, z.object({ ...chat, sync_scope: text })])),
  ai_chat_message: lenientArray(z.union([removed, z.object(message)])),
  prompt: lenientArray(z.union([removed, z.object(prompt)])),
  folder: lenientArray(z.union([removed, z.object(folder)])),
}

export const pulledChats = z.object({
  userId,
  sessions: cloudItems.ai_chat_session.default([]),
  messages: cloudItems.ai_chat_message.default([]),
})
export const pulledPrompts = z.object({ userId, prompts: cloudItems.prompt.default([]) })
export const pulledFolders = z.object({ userId, folders: cloudItems.folder.default([]) })

export const operation = z.object({
  userId,
  entityType: z.enum(['ai_chat_session', 'ai_chat_message', 'prompt', 'folder']),
  entityId: id,
  opType: z.enum(['create', 'update', 'delete']),
  payload: z.record(z.string(), z.unknown()),
})
export const doneOperation = z.object({ opId: z.string().default('') })
export const failedOperation = z.object({ opId: z.string().default(''), error: z.string().default('unknown') })
