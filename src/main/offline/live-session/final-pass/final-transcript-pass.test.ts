import { setImmediate } from 'node:timers/promises'
import { deferred } from '@shared/deferred'
import type { TranscriptCheck } from '@shared/recordings/transcript'
import { expect, test, vi } from 'vitest'
import { type PassInput, runFinalTranscriptPass } from './final-transcript-pass'
import type { PassSegment } from './lines'
import { mergeGapFill } from './merge'
import { planFinalPass } from './plan'
import { Turns } from './turns'
import { findGapWindows, findSeamWindows, segmentLooksSeamed } from './windows'

const line = (start: number, end: number, text: string): PassSegment => ({ start, end, text })

const CLEAN = { ...line(25, 40, 'We agreed to ship the release on Friday.'), speaker: 'A', turnOrder: 4 }
const FAREWELL = line(41, 58, 'Thanks everyone, talk soon.')
const LIVE = [
  line(9, 16, 'So it has been recorded on computer. on this computer.'),
  line(17, 24, 'There is a meeting. going on.'),
  CLEAN,
  { ...FAREWELL, speaker: 'B' },
]
const OPENING = [
  line(0.4, 8.6, 'Good morning, let us begin.'),
  line(9, 16, 'So it has been recorded on this computer.'),
  line(17, 24, 'There is a meeting going on.'),
]
const HEARD = [...OPENING, line(25, 40, CLEAN.text)]

const FAST = { audioSecPerSec: 30, overheadMs: 500 }
const SLOW = { audioSecPerSec: 2, overheadMs: 500 }

async function runPass(given: Partial<PassInput>) {
  const states: TranscriptCheck[] = []
  const transcribeWindow = vi.fn(given.transcribeWindow ?? (async () => HEARD))
  const result = await runFinalTranscriptPass({
    durationSec: 60,
    segments: LIVE,
    speed: FAST,
    isMeetingRecording: () => false,
    cancelRun: () => {},
    sleep: () => setImmediate(),
    onState: (state) => states.push(state),
    ...given,
    transcribeWindow,
  })
  return { ...result, states, decoded: transcribeWindow.mock.calls.map(([{ start, end }]) => [start, end]) }
}

test.each([
  ['There is a meeting. going on.', true],
  ['Summarize so far. far. .', true],
  ['We ship on Friday. On Friday.', true],
  ['We agreed to ship the release on Friday.', false],
  ['Yes. Then we ship it. Great.', false],
])('"%s" is seamed: %s', (text, isSeamed) => {
  expect(segmentLooksSeamed(text)).toBe(isSeamed)
})

test('gaps include both ends and the stretches behind a marker; seams get half a second on each side', async () => {
  const withMarker = [...LIVE, line(58, 66, '[8 seconds could not be transcribed]'), line(66, 67, 'Agreed')]
  const spans = (windows: { start: number; end: number }[]) => windows.map(({ start, end }) => `${start}-${end}`)
  expect(spans(findGapWindows(LIVE, 59))).toEqual(['0-9'])
  expect(spans(findGapWindows(withMarker, 70))).toEqual(['0-9', '58-66', '67-70'])
  expect(spans(await findSeamWindows([...LIVE, line(58, 59, 'talk soon')]))).toEqual([
    '8.5-16.5',
    '16.5-24.5',
    '40.5-59.5',
  ])
})

test.each([
  { name: 'a slow computer keeps the gaps over budget', audioSecPerSec: 0.1, plan: ['gaps', '0-9', '58-60'] },
  { name: 'a seam that does not fit is skipped', audioSecPerSec: 1, plan: ['gaps', '0-16.5', '58-60'] },
  { name: 'a redo is always full', audioSecPerSec: 0.1, forceFull: true, plan: ['full', '0-60'] },
  { name: 'no length, no full pass', audioSecPerSec: 30, durationSec: 0, plan: ['gaps', '0-9'] },
])('plan: $name', async ({ audioSecPerSec, plan, durationSec = 60, forceFull }) => {
  const speed = { audioSecPerSec, overheadMs: 500 }
  const { mode, windows } = await planFinalPass({ durationSec, segments: LIVE, speed, forceFull })
  expect([mode, ...windows.map(({ start, end }) => `${start}-${end}`)]).toEqual(plan)
})

test('a full pass replaces the live text, and keeps a line where it heard nothing', async () => {
  const result = await runPass({ transcribeWindow: async () => HEARD.toReversed() })
  expect(result).toMatchObject({ mode: 'full', changed: true, failed: null, runs: 1, decoded: [[0, 60]] })
  expect(result.segments).toEqual([...HEARD, FAREWELL])
})

test('a slow computer decodes only gaps and seams, and a window that fails twice keeps its live lines', async () => {
  const result = await runPass({
    speed: SLOW,
    segments: [...LIVE, line(58.5, 60, '[2 seconds could not be transcribed]')],
    transcribeWindow: async ({ start }) => (start === 0 ? OPENING : Promise.reject(new Error('it died'))),
  })
  expect(result).toMatchObject({ mode: 'gaps', changed: true, failed: null, uncheckedSec: 60 - 24.5 })
  expect(result.decoded.join(' ')).toBe('0,24.5 58,60 58,60')
  expect(result.segments).toEqual([
    ...OPENING,
    ...LIVE.slice(2),
    line(58.5, 60, '[2 seconds could not be transcribed]'),
  ])
  expect(result.states.at(-1)?.percent).toBe(100)
})

/** The window lasts from 10 to 14 s, and two seconds on each side of it are heard too. */
test.each([
  {
    name: 'words that the live text has too',
    live: ['The number that you', 'line. Please try again.'],
    heard: [line(8.5, 12, 'Number that you have dialed.'), line(12, 15.8, 'It is not on this line. Please try')],
    text: 'The number that you | have dialed. | It is not on this | line. Please try again.',
  },
  {
    name: 'words that were cut in half',
    live: ['There is curr', 'thing is terribly wrong.'],
    heard: [line(8, 12, 'There is currently nobody here.'), line(12, 16, 'I am afraid something is terribly')],
    text: 'There is | currently nobody here. | I am afraid something | is terribly wrong.',
  },
  {
    name: 'a word that was said twice',
    live: ['It is very', 'good. Yes.'],
    heard: [line(9, 15, 'is very, very, very good.')],
    text: 'It is very | very, very | good. Yes.',
  },
  {
    name: 'a line that is said to begin in the pause before it',
    live: ['That was all.', 'You first.'],
    heard: [line(8, 13, 'When do we meet?')],
    text: 'That was all. | When do we meet? | You first.',
  },
  {
    name: 'live text that was misheard',
    live: ['Foreign', 'You'],
    heard: [line(8, 9, 'For Ann.'), line(10, 14, 'We meet on Friday.'), line(15, 16, 'Who?')],
    text: 'Foreign | We meet on Friday. | You',
  },
])('a window joins the live lines around it: $name', ({ live: [before = '', after = ''], heard, text }) => {
  const live = [line(5, 10, before), line(14, 18, after)]
  const merged = mergeGapFill(live, [{ window: { start: 10, end: 14 }, lines: heard }], 60)
  expect(merged.map((line) => line.text).join(' | ')).toBe(text)
})

test('a line between two windows loses the half words at both of its ends', () => {
  const live = [line(0, 5, 'Is there any'), line(9, 12, 'ently a good mach'), line(16, 20, 'over there.')]
  const results = [
    { window: { start: 5, end: 9 }, lines: [line(4, 10, 'any kind of thing that is presently a good')] },
    { window: { start: 12, end: 16 }, lines: [line(10.5, 17, 'a good machine that we can use over there.')] },
  ]
  expect(mergeGapFill(live, results, 60).map(({ text }) => text)).toEqual([
    'Is there any',
    'kind of thing that is presently',
    'a good',
    'machine that we can use',
    'over there.',
  ])
})

/** Hears each word that is spoken near the window, as the engine does. */
test('a misheard line between two gaps is heard again with them, so that each word stands once', async () => {
  const said = 'the new office opens in May because the lease for this one ends with the month of June'.split(' ')
  const live = [line(0, 2, 'the new office'), line(5, 7, 'cars police'), line(11, 12, 'of June')]
  const { segments, decoded } = await runPass({
    durationSec: 12,
    speed: SLOW,
    segments: live,
    transcribeWindow: async ({ start, end }) => {
      const at = (time: number) => Math.round((time * said.length) / 12)
      const [from, to] = [Math.max(0, start - 2), Math.min(12, end + 2)]
      return [line(from, to, said.slice(at(from), at(to)).join(' '))]
    },
  })
  expect(segments.map(({ text }) => text).join(' ')).toBe(said.join(' '))
  expect(decoded).toEqual([[2, 11]])
})

test('a live line stays where the second decode of its window skipped it', () => {
  const live = [line(0, 2, 'Good morning.'), line(6, 8, 'The lease ends in June.'), line(14, 16, 'Agreed.')]
  const lines = [line(2, 4.5, 'Let us begin.'), line(9.5, 13.5, 'So we have to move.')]
  expect(mergeGapFill(live, [{ window: { start: 2, end: 14 }, lines }], 16).map(({ text }) => text)).toEqual([
    'Good morning.',
    'Let us begin.',
    'The lease ends in June.',
    'So we have to move.',
    'Agreed.',
  ])
})

test('a short word stays when the only longer one that was heard stands in the live text already', () => {
  const live = [line(5, 10, 'We went to the'), line(12, 18, 'there. Good.')]
  const results = [{ window: { start: 10, end: 12 }, lines: [line(10.5, 11.5, 'There.')] }]
  expect(mergeGapFill(live, results, 60).map(({ text }) => text)).toEqual(['We went to the', 'there. Good.'])
})

test.each([
  {
    second: 'hears it',
    again: [line(24, 40, 'We agreed to ship it on Friday.')],
    expected: 'We agreed to ship it on Friday.',
  },
  { second: 'hears nothing', again: [], expected: CLEAN.text },
])('speech that the full pass skipped is there once when a second decode $second', async ({ again, expected }) => {
  const { segments, decoded } = await runPass({
    transcribeWindow: async ({ start }) => (start === 0 ? [...OPENING, line(41, 64, FAREWELL.text)] : again),
  })
  expect(decoded.at(-1)).toEqual([25, 40])
  expect(segments).toMatchObject([...OPENING, line(25, 40, expected), line(41, 60, FAREWELL.text)])
})

test('speech that a pass over gaps skipped beside a gap is heard again, too', async () => {
  const { segments, decoded } = await runPass({
    speed: SLOW,
    transcribeWindow: async ({ start }) => {
      if (start === 0) return [line(0.4, 8.6, 'Good morning, let us begin.'), line(9, 24.5, 'Right then.')]
      return start === 58 ? [] : OPENING.slice(1)
    },
  })
  expect(decoded).toEqual([
    [0, 24.5],
    [58, 60],
    [9, 24],
  ])
  expect(segments.map(({ text }) => text)).toEqual(expect.arrayContaining(OPENING.map(({ text }) => text)))
})

test('a failed full pass leaves the live lines as they were', async () => {
  const result = await runPass({ transcribeWindow: () => Promise.reject(new Error('whisper-cli exited 3')) })
  expect(result).toMatchObject({ changed: false, failed: 'whisper-cli exited 3', segments: LIVE })
})

test('it waits for a meeting to end, and starts again when another one interrupts it', async () => {
  let pollsLeft = 3
  const cancelled = deferred()
  const cancelRun = vi.fn(cancelled.resolve)
  const result = await runPass({
    isMeetingRecording: () => pollsLeft-- > 0,
    cancelRun,
    async transcribeWindow() {
      expect(pollsLeft).toBeLessThan(0)
      if (cancelRun.mock.calls.length > 0) return HEARD
      pollsLeft = 5
      await cancelled.promise
      throw new Error('cancelled')
    },
  })
  expect(result).toMatchObject({ runs: 2, failed: null, changed: true })
  expect(result.states.map(({ state }) => state)).toEqual(['waiting', 'checking', 'waiting', 'checking'])
  expect(cancelRun).toHaveBeenCalledOnce()
})

test('recordings are checked one after another, each once all work for the one before has ended', async () => {
  const turns = new Turns()
  const [first, cancelled, last] = [turns.join(), turns.join(), turns.join()]
  const transcribeWindow = vi.fn(async () => HEARD)
  const checkingLast = runPass({ turn: last, transcribeWindow })
  cancelled.end()
  await runPass({ turn: first })
  await setImmediate()
  expect(transcribeWindow).not.toHaveBeenCalled()
  first.end()
  expect((await checkingLast).states.map(({ state }) => state)).toEqual(['waiting', 'checking'])
})
