/*
 * Checks how stream messages become transcript lines, mostly by feeding frames to a `TurnStore`
 * and reading the capture state that its `onChange` fills. Order matters in these tests, because a
 * later turn, revision or label list can change lines that are already committed. The word
 * merging, the settled and moving split, the speaker limit, the speaker keys and the keyterms
 * frame are called directly, without a store.
 */
import type { SpeakerRevisionFrame, TurnFrame, TurnWord } from '@shared/cloud/relay'
import { turnFrame } from '@test/pages/fake-relay-socket'
import { expect, test } from 'vitest'
import { createCaptureState } from '../../capture-state'
import { inBandKeytermsFrame } from './keyterms'
import { computeMaxSpeakers } from './max-speakers'
import { mergeTurnWords, splitOpenTurn } from './open-turn'
import { epochSpeakerKey } from './speaker-keys'
import { TurnStore } from './turn-store'

/**
 * Runs in epoch 0, so a segment's `turnOrder` equals the frame's own number. Without `findSource`,
 * no line is marked `ownerByMic`.
 */
function storeWith(...frames: TurnFrame[]) {
  const state = createCaptureState()
  const store = new TurnStore({ onChange: (changes) => Object.assign(state, changes) })
  const add = (frame: TurnFrame) => store.handleTurnMessage(frame, { epoch: 0, offsetMs: 0 })
  const revise = (...revisions: unknown[]) => store.applySpeakerRevision({ revisions } as SpeakerRevisionFrame, 0)
  frames.forEach(add)
  return { state, add, revise, speakers: () => state.segments.map(({ speaker }) => speaker ?? '-').join('') }
}

/**
 * Two words last 600 ms: too long for an interjection (under 500 ms), yet short enough to be
 * mended as a flicker (under 3 s).
 */
const spokenBy = (labels: string[]) => labels.map((speaker, order) => turnFrame(order, 'two words', { speaker }))

test('the formatted re-send of a turn leaves the next open turn alone', () => {
  const { state, add } = storeWith(
    turnFrame(7, 'hello there'),
    turnFrame(8, 'the quick brown', { at: 900, isOpen: true }),
  )
  // Turn 7 is not the open one, so it is committed with a word set of its own and the partial
  // fields stay out of the change.
  add(turnFrame(7, 'Hello there.'))
  expect(state).toMatchObject({
    transcript: 'Hello there.',
    segments: [{ turnOrder: 7, isFormatted: true, start: 0, end: 600 }],
    partialFinalText: 'the quick',
    partialUnfinalText: 'brown',
    partialStartMs: 900,
  })
  const { partialLineId } = state
  // Only "fox" is sent, from 1800 ms. The earlier words end by then and stay, so the line still
  // starts at 900.
  add({ ...turnFrame(8, 'the quick brown fox'), words: turnFrame(8, 'fox', { at: 1800 }).words })
  expect(state).toMatchObject({ partialTranscript: '', partialLineId: undefined })
  expect(state.segments[1]).toMatchObject({ start: 900, end: 2100, lineId: partialLineId })
})

test('an empty final turn takes back its open text and adds no line', () => {
  const { state } = storeWith(turnFrame(0, 'um', { isOpen: true }), turnFrame(0, ''))
  expect(state).toMatchObject({ segments: [], partialTranscript: '', partialUnfinalText: '' })
})

test('a message rewrites the open turn from its first word on', () => {
  const known = new Set<TurnWord>()
  const atOnce = turnFrame(0, 'x y').words.map((word) => ({ ...word, start: 300 }))
  // The empty list has no first start, so the minimum is Infinity and nothing is removed. Then x
  // and y, both at 300, replace b and c, while a stays because it ends at 300.
  for (const words of [turnFrame(0, 'a b c').words, [], atOnce]) mergeTurnWords(known, words)
  expect([...known].map(({ text }) => text)).toEqual(['a', 'x', 'y'])
})

// The second row matches despite case and punctuation. In the third, the two words differ only in
// a vowel mark, so dropping marks would wrongly count an overlap. The last has no spaces and is
// cut as a plain suffix.
test.each([
  ['we are here', 'here now', 'we are'],
  ['Да, ВЕРНО.', 'верно же', 'Да,'],
  ['वह ही', 'है', 'वह ही'],
  ['今天开会，讨论预算', '讨论预算', '今天开会，'],
])('"%s" before the moving words "%s" is settled as "%s"', (transcript, moving, finalText) => {
  const words = turnFrame(0, moving).words.map((word) => ({ ...word, word_is_final: false }))
  expect(splitOpenTurn(transcript, words)).toEqual({ finalText, unfinalText: moving })
})

test('labels: none for a sentinel, the current speaker for an interjection, and no flicker unless it was revised', () => {
  expect(storeWith(...spokenBy(['PENDING', ' unknown', 'B'])).speakers()).toBe('--B')
  expect(storeWith(...spokenBy(['A']), turnFrame(1, 'yes', { speaker: 'B' })).speakers()).toBe('AA')
  // The third turn relabels B, which lasted 600 ms between two turns of A.
  expect(storeWith(...spokenBy(['A', 'B', 'A'])).speakers()).toBe('AAA')

  const { add, revise, speakers } = storeWith(...spokenBy(['A', 'B']))
  // The label stays the same, but the turn now counts as revised, so the next turn of A may not
  // mend it.
  revise({ turn_order: 1, speaker_label: 'B' })
  add(turnFrame(2, 'two words'))
  expect(speakers()).toBe('ABA')
})

test('a revision moves labels and nothing else, skips bad entries, and outlasts a re-send', () => {
  const { state, add, revise, speakers } = storeWith(...spokenBy(['A', 'A', 'A']))
  const before = state.segments
  revise(null, { turn_order: 1 }, { turn_order: 1, speaker_label: 'PENDING' }, { turn_order: 0.5, speaker_label: 'B' })
  // Identity is enough here, since any changed segment would put a new array in place of the
  // published one.
  expect(state.segments).toBe(before)

  revise(
    ...Object.entries({ 0: 'B', 2: 'C', 7: 'D' }).map(([order, label]) => ({
      turn_order: Number(order),
      speaker_label: label,
    })),
  )
  expect(state.speakerRelabels).toEqual([
    { turnOrder: 0, from: 'A', to: 'B' },
    { turnOrder: 2, from: 'A', to: 'C' },
  ])
  expect(state.segments.map((segment) => ({ ...segment, speaker: 'A' }))).toEqual(before)
  // The new frame doesn't bring back A: for a revised turn the store keeps the stored label and
  // takes only the text and times.
  add(turnFrame(2, 'Turn 2.'))
  expect([speakers(), state.segments[2]?.text]).toEqual(['BAC', 'Turn 2.'])
})

test("a voice that is known to be somebody else's is not the owner's, though the microphone hears it", () => {
  const state = createCaptureState()
  const store = new TurnStore({ onChange: (changes) => Object.assign(state, changes), findSource: () => 'microphone' })
  const add = (frame: TurnFrame) => store.handleTurnMessage(frame, { epoch: 0, offsetMs: 0 })
  const owned = () => state.segments.map(({ speaker, ownerByMic = false }) => `${speaker} ${ownerByMic}`)
  spokenBy(['A', 'B']).forEach(add)
  store.setOthersLabels(['B'])
  add(turnFrame(2, 'two words', { speaker: 'B' }))
  expect(owned()).toEqual(['A true', 'B false', 'B false'])
  // The revision keeps the owner mark at first; the check against the others' labels that follows
  // it takes the mark away.
  store.applySpeakerRevision({ type: 'SpeakerRevision', revisions: [{ turn_order: 0, speaker_label: 'B' }] }, 0)
  expect(owned()).toEqual(['B false', 'B false', 'B false'])
})

/**
 * A letter is the voice of a turn of 4 s, and x has no label. A capital in `turns` was played by the computer, one in `named`
 * is the owner.
 */
test.each([
  { where: 'of two people in one room', turns: 'aab', named: 'aab' },
  { where: 'of two in one room, where the computer rings', turns: 'aaBbba', named: 'aabbba' },
  { where: 'of two people in one room, when one turn has no label', turns: 'aabx', named: 'aabx' },
  { where: 'in a call', turns: 'aBax', named: 'AbAX' },
  { where: 'in a call, with two labels for them', turns: 'aBac', named: 'AbAC' },
])('the lines that get the name of the owner, $where', ({ turns, named }) => {
  // In the room, b was played for one turn of three at most, not over half, so nobody gets the
  // name, nor does the turn without a label. In a call, b was only ever played, so each microphone
  // turn is the owner's, even under a second label or none.
  const state = createCaptureState()
  const store = new TurnStore({
    onChange: (changes) => Object.assign(state, changes),
    findSource: (startMs) => (/[A-Z]/.test(turns[Math.floor(startMs / 4000)] ?? '') ? 'computer' : 'microphone'),
  })
  for (const [order, letter] of [...turns].entries()) {
    const frame = turnFrame(order, 'one two three four five six seven eight nine ten', {
      speaker: letter === 'x' ? 'UNKNOWN' : letter.toLowerCase(),
      at: order * 4000,
    })
    // Turn n starts at n * 4000 ms, which is how `findSource` gets back to its letter. Ten words
    // make one turn long enough to count as a voice.
    store.handleTurnMessage(frame, { epoch: 0, offsetMs: 0 })
  }
  const letters = state.segments.map(({ ownerByMic, speaker = 'x' }) => (ownerByMic ? speaker.toUpperCase() : speaker))
  expect(letters.join('')).toBe(named)
})

// Up to 5 attendees get one extra place, and 50 are capped at 10. The picks 2.5 and 11 are
// invalid, so 4 attendees decide: 4 + 1 = 5.
test.each([
  [undefined, undefined, 6],
  [-1, undefined, 6],
  [5, undefined, 6],
  [6, undefined, 6],
  [50, undefined, 10],
  [8, 3, 3],
  [4, 2.5, 5],
  [4, 11, 5],
])('%s attendees and the pick %s allow %i speakers', (attendees, picked, most) => {
  expect(computeMaxSpeakers(attendees, picked)).toBe(most)
})

// 300007 lies in epoch 3, as the stride is 100000. A label that already has an epoch prefix
// doesn't get a second one.
test.each([
  [300_007, 'ME', '3:ME'],
  [5, undefined, undefined],
  [undefined, 'A', 'A'],
  [200_001, '2:A', '2:A'],
])('turn %s of %s is saved under %s', (turnOrder, label, key) => {
  expect(epochSpeakerKey(turnOrder, label)).toBe(key)
})

test('keyterms keep to the limits of the provider', () => {
  const terms = Array.from({ length: 120 }, (_, index) => `term ${index}`)
  // The term of 51 characters must go before the first 100 are counted, or only 99 would be left.
  const frame = inBandKeytermsFrame({ speechModel: 'high-accuracy', keyterms: ['x'.repeat(51), ...terms] })
  expect(frame?.keyterms_prompt).toEqual(terms.slice(0, 100))
})
