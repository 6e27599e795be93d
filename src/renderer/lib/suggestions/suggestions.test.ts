/*
 * Checks how an untrusted inbox reply becomes usable suggestion cards, and how answers to those
 * cards go to the service. The reader is fed broken and partial data directly, with no cloud
 * involved. The request tests first set up a fake cloud and a stored session, then register a
 * reply for a route before calling the function that posts to it. They look at both ends: the JSON
 * body that was posted, and the value or error that comes back.
 */
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { expect, test } from 'vitest'
import { readSuggestionsInbox } from './read-inbox'
import {
  answerDictionarySuggestion,
  answerMergeSuggestion,
  answerNewCollection,
  answerRuleSuggestion,
  answerSpeakerSuggestion,
  answerTitleSuggestion,
  undoInboxDismissal,
} from './requests'

/**
 * The result for a null reply. The next test reuses it with another badge, so a new kind of card
 * has to be added here as well.
 */
const EMPTY = { speakers: [], titles: [], newCollections: [], dictionary: [], merges: [], rules: [], badge: 0 }

test('cards that cannot be used are left out, and the others completed', () => {
  expect(readSuggestionsInbox(null)).toEqual(EMPTY)
  // Each card lacks what it needs to be shown: no suggestions, an empty title, no recordings, or
  // no words to show. The merge joins a collection with itself, as both sides have id 'a', and the
  // null beside it must not throw.
  const unusable = {
    speakers: [{ transcriptId: 't', suggestions: [] }],
    titles: [{ mediaId: 'm', suggestedTitle: '' }],
    newCollections: [{ key: 'k', recordings: [] }],
    dictionary: [{ key: 'k', spellings: [{ spelling: 'a' }] }],
    merges: [{ key: 'k', a: { id: 'a', name: 'A' }, b: { id: 'a', name: 'A' } }, null],
    rules: [{ key: 'k', projectId: 'p', projectName: 'P', label: ' ', value: '' }],
    badge: '2',
  }
  // The badge is read from the reply and not counted from the cards: '2' becomes the number 2
  // although no card is left.
  expect(readSuggestionsInbox(unusable)).toEqual({ ...EMPTY, badge: 2 })

  // The first sample is good and has its text trimmed. The other three become null, yet their
  // suggestions stay in the list.
  const samples = [{ atSec: 12.5, text: ' Hello there ' }, { atSec: -1, text: '' }, null, undefined]
  const side = (id: string, memberCount: number) => ({ id, name: id, memberCount })
  const merge = (a: number, b: number, more = {}) => ({ key: 'k', a: side('a', a), b: side('b', b), ...more })
  const rule = { key: 'k', projectId: 'p', projectName: 'P' }
  const { speakers, merges, rules } = readSuggestionsInbox({
    speakers: [{ transcriptId: 't', suggestions: samples.map((sample) => ({ id: 's', name: 'Ann', sample })) }],
    merges: [merge(2, 2, { reason: 'odd' }), merge(1, 2), merge(1, 2, { intoId: 'a', shared: -1 })],
    rules: [
      { ...rule, kind: 'title_contains', label: ' ', value: ' Review ', wouldFile: '3' },
      { ...rule, kind: 'odd', label: 'Weekly', value: 7 },
    ],
  })
  expect(speakers[0]?.suggestions.map(({ sample }) => sample)).toEqual([
    { atSec: 12.5, text: 'Hello there' },
    null,
    null,
    null,
  ])
  // Without an intoId the side with more members is kept: 1 against 2 gives 'b', and a tie of 2
  // and 2 gives 'a'. A given intoId wins over the counts, as in the third row. An unknown reason
  // becomes 'similar_name', and a missing or negative shared becomes 0.
  expect(merges.map(({ intoId, reason, shared }) => [intoId, reason, shared])).toEqual([
    ['a', 'similar_name', 0],
    ['b', 'similar_name', 0],
    ['a', 'similar_name', 0],
  ])
  // A blank label is filled from the trimmed value, while the value itself keeps its spaces. A
  // value that is no text, here 7, is filled from the label.
  expect(rules).toMatchObject([
    { kind: 'title_contains', label: 'Review', value: ' Review ', wouldFile: 3 },
    { kind: 'calendar_series', label: 'Weekly', value: 'Weekly' },
  ])
})

test('an answer sends what was decided and nothing else', async () => {
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer('POST /suggestions/titles/m', json({ mediaId: 'm', decision: 'accepted', title: 'New' }))
  expect(await answerTitleSuggestion('m', 'accepted', 'New')).toEqual({ title: 'New' })
  await answerTitleSuggestion('m', 'accepted', 'Newer', true)
  cloud.answer('POST /suggestions/titles/m', json({ mediaId: 'm', decision: 'rejected' }))
  // The title is passed along with a rejection too, but it is neither sent nor returned.
  expect(await answerTitleSuggestion('m', 'rejected', 'New')).toEqual({ title: null })
  expect(await Promise.all(cloud.requestsOf('POST').map((request) => request.json()))).toEqual([
    { decision: 'accepted', title: 'New' },
    { decision: 'accepted', title: 'Newer', edited: true },
    { decision: 'rejected' },
  ])
})

/**
 * Without `as const` the decision would widen to string and no longer fit the requests' types.
 */
const card = { key: 'k', decision: 'accepted' } as const
const made = { ...card, name: 'N', mediaIds: [] }

// Each row holds a path, a reply, the call and a part of the expected message. Some replies are
// well formed but contradict the answer, such as another key or the opposite status. Others repeat
// key and decision, yet lack the project or merged collection that the caller needs.
test.each([
  [
    'speakers/t/s',
    { id: 's', status: 'rejected' },
    () => answerSpeakerSuggestion('t', 's', 'accepted'),
    'speaker answer',
  ],
  ['titles/m', { mediaId: 'm' }, () => answerTitleSuggestion('m', 'accepted', 'T'), 'title answer'],
  ['new-collections', { ...card, key: 'other' }, () => answerNewCollection(made), 'collection answer'],
  ['new-collections', { ...card, project: null }, () => answerNewCollection(made), 'return the new collection'],
  ['dictionary', {}, () => answerDictionarySuggestion(card), 'dictionary answer'],
  ['merges', {}, () => answerMergeSuggestion(card), 'merge answer'],
  ['merges', card, () => answerMergeSuggestion(card), 'return the merged collection'],
  ['rules', {}, () => answerRuleSuggestion(card), 'rule answer'],
  ['dismissals', { dismissed: true }, () => undoInboxDismissal('title', 'k'), 'did not confirm'],
])('%s answered with %j is a failure', async (path, reply, answer, message) => {
  const cloud = fakeCloud()
  await storeSession()
  cloud.answer(`POST /suggestions/${path}`, json(reply))
  await expect(answer()).rejects.toMatchObject({ name: 'NotConfirmedError', message: expect.stringContaining(message) })
})
