/** Keeps the chats, prompts and folders of a person's computers alike. */

import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { setChatSyncScope } from '@cloud/areas/chat/synced-chats'
import { readBody, text } from '@cloud/http/input'
import { invalid, notFound } from '@cloud/http/refusal'
import type { PullReply, PushReply, SyncedEntity } from '@shared/cloud/synced-changes'
import { SYNC_LEVELS } from '@shared/recordings/levels'
import type { Context } from 'hono'
import * as z from 'zod'
import { applyOperation, listChanges, readClock } from './changes'

const id = text(200, 1)

/**
 * Builds the handler of one push route. The given kinds become the enum of entityType, so a folder
 * sent to the prompts route does not pass the schema.
 */
function push(...entityTypes: SyncedEntity[]) {
  const operation = z.object({
    opId: id,
    entityType: z.enum(entityTypes),
    entityId: id,
    opType: z.enum(['create', 'update', 'delete']),
    payload: z.unknown(),
    changedAt: z.number().min(0),
  })
  // An operation for which applyOperation returns nothing adds no result, so there can be fewer
  // results than operations, and their positions need not agree.
  return async (c: Context<UserEnv>) => {
    const { ops } = await readBody(c, { ops: z.array(operation) })
    const { store, user } = c.var
    // One that cannot be accepted is refused with all the others: the caller finds out which it was.
    const results = store.transaction(() => ops.flatMap((operation) => applyOperation(store, user.id, operation) ?? []))
    return c.json<PushReply>({ results })
  }
}

/**
 * Builds the handler of one pull route. Without a second kind the reply has no `messages` key at
 * all, rather than an empty list.
 */
function pull(entity: SyncedEntity, messages?: SyncedEntity) {
  return (c: Context<UserEnv>) => {
    // 'abc' becomes NaN, which the next check refuses, as it does 1.5 and -1. Zero is allowed.
    const since = Number(c.req.param('since'))
    if (!Number.isSafeInteger(since) || since < 0) throw invalid('since must be a time in milliseconds')
    const { store, user } = c.var
    // Read before the lists, so it is no later than what they show. A client can send it back as
    // its next `since`.
    const serverNow = readClock(store)
    return c.json<PullReply>({
      items: listChanges(store, user.id, entity, since),
      ...(messages && { messages: listChanges(store, user.id, messages, since) }),
      serverVersion: `v1:${new Date(serverNow).toISOString()}`,
      serverNow,
    })
  }
}

/**
 * Chats and their messages share a route, so one push can bring both in a single transaction.
 */
export const syncRoutes = userRouter()
  .post('/sync/ai-chat/push', push('ai_chat_session', 'ai_chat_message'))
  .post('/sync/prompts/push', push('prompt'))
  .post('/sync/folders/push', push('folder'))
  .get('/sync/ai-chat/since/:since', pull('ai_chat_session', 'ai_chat_message'))
  .get('/sync/prompts/since/:since', pull('prompt'))
  .get('/sync/folders/since/:since', pull('folder'))

  .patch('/chat-sessions/:id/sync-scope', async (c) => {
    // A chat can take any of the shared levels or one of two more values. When setChatSyncScope
    // reports no success, the reply is that the chat was not found.
    const { newScope } = await readBody(c, { newScope: z.enum([...SYNC_LEVELS, 'private', 'synced']) })
    if (!setChatSyncScope(c.var.store, c.var.user.id, c.req.param('id'), newScope)) throw notFound('Chat')
    return c.json({ success: true })
  })
