/*
 * Checks the rules that chats, prompts and folders share by running the same three tests against
 * each store, through a common set of upsert, remove, list and pull. Two more tests cover what is
 * particular to one store: the count of uses of a prompt, and the owner of a message. Each test
 * starts with a database of its own.
 */
import { asUserId, type UserId } from '@shared/ids'
import { ADA, BEN, memoryDatabase } from '@test/fixtures/database'
import { describe, expect, test } from 'vitest'
import { type Db, execute } from '../statements'
import * as chats from './cached-chats'
import * as folders from './cached-folders'
import * as prompts from './cached-prompts'
import type { OfflineFirstInput, Pulled } from './owned-rows'

describe.each([
  {
    entity: 'ai_chat_session',
    upsert: chats.upsertSession,
    remove: chats.softDeleteSession,
    list: chats.listSessions,
    // Chats are pulled together with messages, so an empty list of these gives the function the
    // same shape as the other two.
    pull: (db: Db, userId: UserId, items: Pulled<OfflineFirstInput>[]) =>
      chats.applyPulledSessions(db, userId, items, []),
  },
  {
    entity: 'prompt',
    upsert: prompts.upsertPrompt,
    remove: prompts.softDeletePrompt,
    list: prompts.listPrompts,
    pull: prompts.applyPulledPrompts,
  },
  {
    entity: 'folder',
    upsert: folders.upsertFolder,
    remove: folders.softDeleteFolder,
    list: folders.listFolders,
    pull: folders.applyPulledFolders,
  },
])('$entity', ({ entity, upsert, remove, list, pull }) => {
  test('comes back after a delete, with what the cloud knew of it', () => {
    const db = memoryDatabase()
    upsert(db, { id: 'a', user_id: ADA, server_id: 'cloud', synced_at: 5, created_at: 1 })
    // The second delete returns false because the row is already marked.
    expect([remove(db, ADA, 'a'), remove(db, ADA, 'a'), list(db, ADA)]).toEqual([true, false, []])
    // The null stands for a local change that knows nothing of the cloud; it must not wipe the
    // stored `server_id`.
    upsert(db, { id: 'a', user_id: ADA, server_id: null })
    expect(list(db, ADA)).toMatchObject([{ server_id: 'cloud', synced_at: 5, created_at: 1 }])
    expect(() => upsert(db, { id: 'b', user_id: asUserId('') })).toThrow('requires user_id')
  })

  test('cannot be read, changed or deleted by another user', () => {
    const db = memoryDatabase()
    upsert(db, { id: 'a', user_id: ADA, updated_at: 1 })
    // Ben pulls an id that Ada's row already has. Her `updated_at` of 1 shows below that neither
    // this nor his upsert got through.
    pull(db, BEN, [{ id: 'a' }])
    expect([upsert(db, { id: 'a', user_id: BEN }), remove(db, BEN, 'a'), list(db, BEN)]).toEqual([false, false, []])
    expect(list(db, ADA)).toMatchObject([{ updated_at: 1 }])
  })

  test('is not brought back by a pull while its delete is still on the way up', () => {
    const db = memoryDatabase()
    upsert(db, { id: 'a', user_id: ADA })
    remove(db, ADA, 'a')
    // The operation is inserted by hand, as the stores' own delete only marks the row and queues
    // nothing.
    const sql = `
      INSERT INTO outbound_operation_queue (id, user_id, entity_type, entity_id, op_type, payload, status, created_at)
      VALUES ('op', ?, ?, 'a', 'delete', '{}', 'pending', 1)`
    execute(db, sql, ADA, entity)
    pull(db, ADA, [{ id: 'a' }, { id: 'b' }])
    // `b` arrives although `a` is held back: the filter works by item, not by pull.
    expect(list(db, ADA)).toMatchObject([{ id: 'b' }])
  })
})

test("only a pull writes a prompt's count of uses", () => {
  const db = memoryDatabase()
  prompts.applyPulledPrompts(db, ADA, [{ id: 'p', usage_count: 9 }])
  // Passes a count of 0 on purpose: the 9 from the pull must survive it.
  prompts.upsertPrompt(db, { id: 'p', user_id: ADA, title: 'New', tags: ['x'], is_favorite: true, usage_count: 0 })
  expect(prompts.listPrompts(db, ADA)).toMatchObject([{ title: 'New', tags: ['x'], is_favorite: true, usage_count: 9 }])
})

test('a message belongs to the owner of its chat', () => {
  const db = memoryDatabase()
  const message = { id: 'm', session_id: 'hers', role: 'user', content: 'Hello' } as const
  chats.applyPulledSessions(db, ADA, [{ id: 'hers' }], [message])
  // Each call is stopped in a different place. The first fails on the owner of `hers`. The second
  // gets past that check, since no chat `his` is stored, and fails because `m` already lies in
  // `hers`. The delete and the list look for a chat of Ben's and find none.
  expect([
    chats.upsertMessage(db, BEN, { ...message, id: 'added' }),
    chats.upsertMessage(db, BEN, { ...message, session_id: 'his', content: 'Forged' }),
    chats.softDeleteMessage(db, BEN, 'm'),
    chats.listMessages(db, BEN, 'hers'),
  ]).toEqual([false, false, false, []])
  expect(chats.listMessages(db, ADA, 'hers')).toMatchObject([message])
  expect(chats.softDeleteMessage(db, ADA, 'm')).toBe(true)
  // The cast gets the wrong role past the compiler, so that the check at run time is reached.
  expect(() => chats.upsertMessage(db, ADA, { ...message, role: 'tool' as never })).toThrow('invalid role tool')
})
