/*
 * Feeds hand-made turns to TranscriptLines and checks the lines, captions and speaker labels that
 * come out. Each test has its own listener, which merges the returned changes into one capture
 * state, as a consumer of the published state would. Times are in seconds, and many of them sit
 * just inside or outside the 1.5 second gap that ends a line. The order of tails and commits
 * matters too, because a tail decides whether the next committed words get a line of their own.
 */
import { buildCaptionFrame } from '@shared/captions/build-frame'
import { type CaptionLayoutState, layoutCaptionRows } from '@shared/captions/layout'
import type { WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import { expect, test } from 'vitest'
import { createCaptureState } from '../capture-state'
import { TranscriptLines } from './transcript-lines'
import { joinContinuations } from './utterance'

type Batch = [start: number, end: number, text: string, more?: Partial<WhisperStreamingTurnEvent>]

/**
 * Tails pass through commit as well, so they use up turn numbers: after two tails the first
 * committed batch is t2. The returned object is a copy, which later turns do not overwrite, while
 * state goes on changing.
 */
function listen() {
  const lines = new TranscriptLines()
  const state = createCaptureState()
  let order = 0
  function commit(...[start, end, transcript, more]: Batch) {
    // A given turn_order does not advance the counter. The turn_id follows from it, so again(0)
    // yields t0 and is recognised as the first batch.
    const turn_order = more?.turn_order ?? order++
    const turn = { sessionId: 's', start, end, transcript, turn_order, turn_id: `t${turn_order}`, end_of_turn: true }
    return { ...Object.assign(state, lines.handleTurn({ ...turn, ...more })) }
  }
  const tail = (start: number, text: string) => commit(start, start + 1, text, { is_partial: true, end_of_turn: false })
  const shown = () => state.segments.map(({ start, end, text }) => `${start}-${end} ${text}`)
  return { lines, state, commit, tail, shown }
}

const again = (turn_order: number) => ({ turn_order })

// biome-ignore format: a case reads best on one line
test.each<[string, Batch[], string[]]>([
  ['full stops do not end a line', [[0, 1, "there's a."], [1.2, 2, 'dash.'], [3, 4, 'go...']], ["0-4 there's a. dash. go..."]],
  ['a silence does', [[0, 1, 'okay.'], [3.6, 4, 'so']], ['0-1 okay.', '3.6-4 so']],
  ['so does another voice', [[0, 1, 'a'], [1, 2, 'b', { speaker: 'A' }], [2, 3, 'c', { speaker: 'B' }]], ['0-2 a b', '2-3 c']],
  ['a batch sent again replaces its own words', [[0, 1, 'won'], [1, 2, 'two'], [0, 0.5, 'one', again(0)]], ['0-2 one two']],
  ['but not in a closed line', [[0, 1, 'one'], [5, 6, 'two'], [0, 1, 'won', again(0)]], ['0-1 one', '5-6 two']],
  ['a batch from the past stands alone', [[10, 11.6, 'late'], [2, 3, 'early']], ['10-11.6 late', '2-3 early']],
  ['a batch without words adds nothing', [[0, 1, 'one'], [1, 2, ' ']], ['0-1 one']],
])('%s', (_name, batches, expected) => {
  const { commit, shown } = listen()
  for (const batch of batches) commit(...batch)
  // Lines are listed in the order in which they were opened, not by time, hence 'late' before
  // 'early'. A gap of 1 second joins (2 to 3), one of 2.6 seconds splits (1 to 3.6).
  expect(shown()).toEqual(expected)
})

// Both limits are inclusive. The batch ending at 31 seconds would exceed 30, so it opens the
// second line. At two words a batch, 25 batches make 50 words and the next would make 52.
test.each([
  { name: 'thirty seconds', count: 45, seconds: 1, text: 'word', words: [30, 15] },
  { name: 'fifty words', count: 60, seconds: 0.2, text: 'two words', words: [50, 50, 20] },
])('a line ends after $name', ({ count, seconds, text, words }) => {
  const { commit, state } = listen()
  for (let index = 0; index < count; index++) commit(index * seconds, (index + 1) * seconds, text)
  expect(state.segments.map((line) => line.text.split(' ').length)).toEqual(words)
})

test('captions go on where a line is full: no row that is being read changes', () => {
  const { commit, tail, state } = listen()
  const words = Array.from({ length: 160 }, (_, index) => `w${index}`)
  const full = new Map<string, string>()
  let layout: CaptionLayoutState | null = null
  function expectSameRows(): void {
    const frame = buildCaptionFrame({ ...state, status: 'recording', segments: joinContinuations(state.segments) })
    layout = layoutCaptionRows(layout, frame, { width: 30, measure: (text) => text.length, signature: '', now: 0 })
    for (const { key, text, tail, done } of layout.rows) {
      // A finished row is remembered when first seen, and must read the same each time it comes
      // back.
      if (done) expect(full.get(key) ?? text + tail).toBe(text + tail)
      if (done) full.set(key, text + tail)
    }
  }
  // Each round shows nine tentative words and then commits the first two, so the tail always runs
  // ahead. The 160 words fill lines of 50, 50, 50 and 10.
  for (let at = 0; at < words.length; at += 2) {
    tail(at / 5, words.slice(at, at + 9).join(' '))
    expectSameRows()
    commit(at / 5, (at + 2) / 5, words.slice(at, at + 2).join(' '))
  }
  expect(state.segments).toHaveLength(4)
  // The finished rows in sequence must be the beginning of what was said, with no word lost,
  // repeated or moved.
  expect(words.join(' ').startsWith([...full.values()].join(' '))).toBe(true)
})

test('words stay in the caption line in which they were first shown', () => {
  const { commit, tail, state } = listen()
  const captions = () => joinContinuations(state.segments).map(({ text }) => text)
  commit(0, 1, 'one')
  // The tail starts 1.4 seconds after 'one' and is shown in its line. The commit starts at 2.6, a
  // gap of 1.6, and opens a new line, which is marked as a continuation and joined again for
  // captions.
  tail(2.4, 'two')
  commit(2.6, 3, 'two')
  expect([state.segments.length, captions()]).toEqual([2, ['one two']])

  // The reverse case: the tail is 1.6 seconds away and gets its own line, so the commit stays
  // there although its gap of 1.4 would fit the open line.
  const { partialLineId } = tail(4.6, 'three')
  commit(4.4, 5, 'three')
  expect(state.segments.at(-1)?.lineId).toBe(partialLineId)
  // An empty tail means that nothing was on show, so 'four' starts a fresh caption. 'six' was
  // shown after 'five', but a different known voice still splits them.
  tail(5, '')
  commit(8, 9, 'four')
  tail(9, 'five')
  commit(9, 10, 'five', { speaker: 'A' })
  tail(10, 'six')
  commit(10, 11, 'six', { speaker: 'B' })
  expect(captions()).toEqual(['one two', 'three', 'four five', 'six'])
})

test('a marker is a line of its own, and the transcript reads in the order of time', () => {
  const { commit, state } = listen()
  commit(10, 11, 'before')
  commit(11, 14, '[3 seconds could not be transcribed]')
  commit(14, 15, 'after')
  commit(0, 1, 'first')
  // Segments stay in the order of arrival, while the transcript is sorted by start, which puts
  // 'first' in front.
  expect(state.segments.map(({ lineId }) => lineId !== undefined)).toEqual([true, false, true, true])
  expect(state.transcript).toBe('first before [3 seconds could not be transcribed] after')
})

test('a line keeps its identity from its first tentative word on', () => {
  const { commit, tail, state } = listen()
  const { partialLineId } = tail(0.2, 'he')
  expect(tail(0.2, 'hello')).toMatchObject({ partialLineId, partialStartMs: 200, partialTailTurnId: undefined })
  commit(0.2, 0.5, 'hello')

  const identity = { turnId: 't2', turnOrder: 2, lineId: partialLineId }
  expect(tail(0.5, 'all')).toMatchObject({ partialTailTurnId: 't2', partialTailTurnOrder: 2, partialLineId: undefined })
  expect(commit(0.5, 1, 'all')).toMatchObject({
    segments: [identity],
    partialTranscript: '',
    partialTailTurnId: undefined,
  })

  const next = tail(4.1, 'next').partialLineId
  commit(4.1, 5, 'next')
  expect(state.segments.map(({ lineId }) => lineId)).toEqual([partialLineId, next])
  // Four distinct values prove that each line got an id of its own and that none is undefined.
  expect(new Set([partialLineId, next, tail(9, 'cough').partialLineId, undefined]).size).toBe(4)
  expect(tail(9, '')).toMatchObject({ partialTranscript: '', partialLineId: undefined, partialStartMs: undefined })
})

test('two voices that turn out to be one are joined in the last twenty seconds only', () => {
  const { lines, commit } = listen()
  // Gaps of 19 and 9 seconds give three lines, ending at 1, 21 and 31.
  for (const start of [0, 20, 30]) commit(start, start + 1, 'words', { speaker: 'B' })
  const speakers = [
    { label: 'A', name: 'Ada', you: false, person: false },
    { label: 'C', name: 'Me', you: true, person: false },
    { label: 'D', name: null, you: false, person: false },
  ]
  const update = { sessionId: 's', speakers, speakingNow: 'A', aliases: { B: 'A' }, off: false }
  const { segments: _, ...voices } = lines.handleSpeakerUpdate(update)
  expect(voices).toEqual({
    liveSpeakerNames: { A: 'Ada' },
    liveSpeakingNow: 'A',
    liveYouLabel: 'C',
    liveYouLabels: ['C'],
  })
  // The window reaches back from 31 to 11, so the line ending at 1 keeps B. The open line was
  // relabelled too, which lets 'more' by A join it instead of opening a fourth.
  expect(commit(31, 32, 'more', { speaker: 'A' }).segments.map(({ speaker }) => speaker)).toEqual(['B', 'A', 'A'])
  // toEqual ignores keys that are undefined, which is how the names and the own labels are
  // cleared.
  expect(lines.handleSpeakerUpdate({ ...update, off: true })).toEqual({ liveSpeakingNow: null })
})
