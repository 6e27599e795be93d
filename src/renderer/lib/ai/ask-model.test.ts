import type { LocalMembership } from '@renderer/lib/collections/memberships'
import { expect, test } from 'vitest'
import { decodeAnswer, encodeAnswer, isLocalAskChatId, newAskComputerChatId } from './answer-meta'
import { askEngine, chatPlace, cloudChatRequest, listWhen, localItemsLeftOut } from './ask-model'
import { isLocalChatSessionId } from './chats/local-chats'

test('a chat in the cloud is never about what is kept on this computer', () => {
  const pick = (...ids: string[]) => cloudChatRequest({ kind: 'pick', ids }, 'thorough')
  expect(pick('tx-1', 'local:rec-1', 'tx-2')).toMatchObject({ transcriptIds: ['tx-1', 'tx-2'] })
  expect(pick('local:rec-1', 'local-staging:rec-2')).toBeNull()
  const recordings = [{ id: 'tx-1' }, { id: 'local:rec-1' }, { id: 'local-staging:rec-2' }]
  const memberships = [{ collectionId: 'c', stagingId: 'rec-1', keptOnDevice: true }] as LocalMembership[]
  const collection = { kind: 'collection', collectionId: 'c', name: 'C', color: 'sky', count: 1 } as const
  expect(localItemsLeftOut({ kind: 'everything' }, recordings, memberships)).toBe(2)
  expect(localItemsLeftOut(collection, recordings, memberships)).toBe(1)
  expect(localItemsLeftOut({ kind: 'pick', ids: [] }, recordings, memberships)).toBe(0)
})

test.each([
  [
    { isLocalChat: true, isPick: true, mayFallBack: true },
    { engine: 'local', cloudFallback: false },
  ],
  [
    { isLocalChat: false, isPick: false, mayFallBack: true },
    { engine: 'cloud', cloudFallback: false },
  ],
  [
    { isLocalChat: false, isPick: true, mayFallBack: false },
    { engine: 'local', cloudFallback: false },
  ],
  [
    { isLocalChat: false, isPick: true, mayFallBack: true },
    { engine: 'local', cloudFallback: true },
  ],
])('with this computer as the default, %o is answered by %o', (inputs, expected) => {
  expect(askEngine({ ...inputs, defaultAiModel: 'local-qwen3-auto' })).toEqual(expected)
})

test('a list tells what each chat is about, and when it was', () => {
  const chat = { id: 'c', scopeType: 'multi_transcript', sourceCount: 3 } as const
  expect(chatPlace(chat)).toEqual({ kind: 'recordings', count: 3 })
  expect(chatPlace({ ...chat, projectId: 'p' })).toEqual({ kind: 'collection', collectionId: 'p' })
  expect(chatPlace({ ...chat, scopeType: 'cross_meeting', sourceCount: 0 })).toEqual({ kind: 'everything' })
  expect(chatPlace({ ...chat, id: 'local:1' })).toEqual({ kind: 'local' })
  const now = new Date(2026, 9, 14, 12).getTime()
  const when = (day: number) => listWhen(new Date(2026, 9, day, 9, 20).toISOString(), 'en-GB', now)
  expect([when(14), when(12), when(2), when(15), listWhen('never', 'en', now)]).toEqual([
    '09:20',
    'Mon',
    '2 Oct',
    '15 Oct',
    '',
  ])
})

test('what an answer rests on comes back as it was stored, and never hides the answer', () => {
  const read = [{ id: 'local:a', title: 'A --> B', startMs: 5 }]
  const meta = { v: 1, citations: [], read, searched: { local: 1, cloudCached: 0, unreadable: 0 } } as const
  expect(decodeAnswer(encodeAnswer('Yes.', { ...meta, citations: [], read }))).toEqual({ text: 'Yes.', meta })
  expect(decodeAnswer(encodeAnswer('Yes.', { ...meta, v: 2 } as never))).toEqual({ text: 'Yes.', meta: null })
  expect(decodeAnswer('Plain.')).toEqual({ text: 'Plain.', meta: null })
  const id = newAskComputerChatId()
  expect([isLocalAskChatId(id), isLocalChatSessionId(id), isLocalAskChatId('local:transcript-chat:x')]).toEqual([
    true,
    true,
    false,
  ])
})
