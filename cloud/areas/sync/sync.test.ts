/*
 * Drives the sync routes of a running test cloud as clients would, pushing operations and pulling
 * what came of them. Each test starts its own cloud with two accounts, so nothing carries over
 * from one to the next. The tests cover which of two changes wins, how messages depend on their
 * chat, and what is left when an account goes.
 */
import type { PullReply, PushReply, SyncOperation } from '@shared/cloud/synced-changes'
import { MINUTE } from '@shared/time/durations'
import { startTestCloud, type TestAccount } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'

async function setUp() {
  const cloud = await startTestCloud()
  const [mara, jonas] = await cloud.createTwoAccounts()
  // Numbers the operations across all pushes of a test, so that no two get the same opId by
  // default.
  let count = 0
  return {
    cloud,
    mara,
    jonas,
    async push(path: string, ops: Partial<SyncOperation>[], who: TestAccount = mara) {
      // The defaults come before the operation's own fields, so a test can replace any of them, as
      // the deletion below does with opType.
      const body = { ops: ops.map((op) => ({ opId: `op-${count++}`, opType: 'update', payload: {}, ...op })) }
      return cloud.call<PushReply>(who, 'POST', `/sync/${path}/push`, body)
    },
    async pull(path: string, since = 0, who: TestAccount = mara) {
      return (await cloud.call<PullReply>(who, 'GET', `/sync/${path}/since/${since}`)).body
    },
  }
}

test('of two changes the later one stays, in whatever order they arrive', async () => {
  const { cloud, mara, jonas, push, pull } = await setUp()
  const now = Date.now()
  // Always the same entity 'p', so every push in this test competes for one prompt.
  const prompt = (title: string, changedAt: number) =>
    ({ entityType: 'prompt', entityId: 'p', payload: { title, body: 'Do it', tags: ['x'] }, changedAt }) as const
  await push('prompts', [prompt('Café notes', now - 50)])
  // Arrives second but was changed 40 ms earlier, so it loses, and the reply carries the version
  // that stays.
  const { body } = await push('prompts', [prompt('Older', now - 90)])
  expect(body.results).toMatchObject([{ status: 'conflict', value: { title: 'Café notes' } }])
  // The id already belongs to the other account. This is refused with an error for the whole push,
  // not with a conflict among the results.
  expect((await push('prompts', [prompt('His', now)], jonas)).status).toBe(409)

  // With the clock a minute on, a change stamped now + MINUTE is accepted as it is. Once the clock
  // is back, the stored change lies in the future, and a change made at the real time must still
  // replace it.
  cloud.advanceClock(MINUTE)
  await push('prompts', [prompt('By a clock that is ahead', now + MINUTE)])
  cloud.advanceClock(-MINUTE)
  await push('prompts', [prompt('Café notes', Date.now())])

  const { items, serverNow } = await pull('prompts')
  expect(items).toMatchObject([{ id: 'p', title: 'Café notes', body: 'Do it', tags: ['x'], is_favorite: false }])
  // The title is empty because a deletion has no use for the payload.
  const remove = { ...prompt('', Date.now()), opType: 'delete' } as const
  expect((await push('prompts', [remove], mara)).body.results).toMatchObject([{ value: { deleted: true } }])
  // Pulling from the earlier serverNow gives the deletion, reduced to the id and a flag.
  expect((await pull('prompts', serverNow)).items).toEqual([{ id: 'p', deleted: true }])
  // Older than the deletion, so it must not bring the prompt back.
  expect((await push('prompts', [prompt('Too late', now - 10)])).body.results).toMatchObject([{ status: 'conflict' }])
})

test('what the Ask page writes is pulled too, and a message waits for its chat and goes with it', async () => {
  const { cloud, mara, push, pull } = await setUp()
  const changedAt = Date.now()
  const message = {
    entityType: 'ai_chat_message',
    entityId: 'm',
    opType: 'create',
    payload: { session_id: 'c', role: 'user', content: 'When?' },
    changedAt,
  } as const
  // The chat 'c' is not known yet. The message gets no result, neither accepted nor refused, and
  // can be sent again.
  expect((await push('ai-chat', [message])).body.results).toEqual([])
  const chat = { entityType: 'ai_chat_session', entityId: 'c', payload: { title: 'Dates' }, changedAt } as const
  // The same message is accepted once its chat comes ahead of it in the same push.
  expect((await push('ai-chat', [chat, message])).body.results).toMatchObject([{ status: 'ok' }, { status: 'ok' }])

  // This chat is made through the route of the Ask page, not by a push, and has to turn up in the
  // pull all the same.
  const [{ id } = { id: '' }] = seedTranscripts(cloud, mara, [{}])
  await cloud.call(mara, 'POST', '/ai-chat/sessions', { transcriptIds: [id], modelProfile: 'fast' })
  const { items, messages, serverNow } = await pull('ai-chat')
  expect(items).toMatchObject([{ title: 'Dates', transcript_id: null }, { transcript_id: id }])
  expect(messages).toMatchObject([{ session_id: 'c', content: 'When?' }])

  await cloud.call(mara, 'DELETE', '/ai-chat/sessions/c')
  expect((await pull('ai-chat', serverNow)).items).toContainEqual({ id: 'c', deleted: true })
  // A new message for a deleted chat is answered as deleted itself, unlike one whose chat has not
  // arrived yet.
  expect((await push('ai-chat', [{ ...message, entityId: 'n' }])).body.results).toMatchObject([
    { status: 'conflict', value: { id: 'n', deleted: true } },
  ])
})

test('an account can be deleted with all that it has synced', async () => {
  const { cloud, mara, push } = await setUp()
  await push('folders', [{ entityType: 'folder', entityId: 'f', payload: { name: 'Work' }, changedAt: Date.now() }])
  const { store } = cloud.service
  store.run('DELETE FROM users WHERE id = ?', mara.id)
  // Read without a filter: only this account has pushed anything, so the table has to be empty.
  expect(store.all('SELECT * FROM synced_changes')).toEqual([])
})
