import { expect, test } from 'vitest'
import { LIVE_SPEAKER_DEFAULTS, LIVE_SPEAKER_MODEL_TITANET_SMALL, resolveLiveSpeakerParams } from './params'
import { checkVoiceSample, clipIsOneVoice } from './sample-check'
import { labelForSpan, speakerLabelFor, splitWordsByLabel } from './spans'
import { storedVoiceRule } from './stored-voices'

test('only numbers within their bounds override a parameter', () => {
  expect(resolveLiveSpeakerParams()).toEqual(LIVE_SPEAKER_DEFAULTS)
  expect(resolveLiveSpeakerParams(LIVE_SPEAKER_MODEL_TITANET_SMALL)).toEqual({
    ...LIVE_SPEAKER_DEFAULTS,
    mergeCos: 0.6,
  })
  expect(resolveLiveSpeakerParams(null, { nameCos: 0.75, joinCos: 5, hopMs: 'long', other: 1 })).toEqual({
    ...LIVE_SPEAKER_DEFAULTS,
    nameCos: 0.75,
  })
})

test.each([
  [0.62, 'en', 1, 0.62, 0],
  [0.62, 'en-GB', 30, 0.62, 0],
  [0.62, 'fr_CA', 1, 0.68, 0.1],
  [0.62, 'de', 10, 0.7, 0.1],
  [0.62, null, 1, 0.68, 0.1],
  [0.75, 'fr', 1, 0.75, 0.1],
  [null, 'en', 1, 0.62, 0],
  [7, 'en', 1, 0.62, 0],
])('a stored voice with the bar %s in %s among %s', (base, language, voiceprints, nameCos, nameMargin) => {
  expect(storedVoiceRule(base, language, voiceprints)).toEqual({ nameCos, nameMargin })
})

const SPANS = [
  { startMs: 0, endMs: 2000, label: 'A' },
  { startMs: 2000, endMs: 4000, label: 'B' },
]

test('a stretch gets the letter that covers most of it', () => {
  expect([0, 25, 26].map(speakerLabelFor)).toEqual(['A', 'Z', 'AA'])
  expect(labelForSpan(SPANS, 500, 2400, 4000)).toEqual({ label: 'A', decided: true })
  expect(labelForSpan(SPANS, 3900, 1800, 3000)).toEqual({ label: 'B', decided: false })
  expect(labelForSpan(SPANS, 4500, 5000, 4000).label).toBe('B')
  expect(labelForSpan(SPANS, 9500, 9900, 4000).label).toBeNull()
  expect(labelForSpan([], 0, 500, 0).label).toBeNull()
})

test.each([
  { text: 'one two three four five six', starts: [100, 500, 1000, 2100, 2600, 3000], runs: ['A3', 'B3'] },
  { text: 'one two stray three four', starts: [100, 500, 2100, 900, 1300], runs: ['A5'] },
  { text: 'Are you there? Yes, I am.', starts: [500, 800, 1100, 1500, 2100, 2400], runs: ['A3', 'B3'] },
  { text: 'Are you there now? Yes!', starts: [900, 1200, 1500, 2100, 2500], runs: ['A4', 'B1'] },
  { text: 'Well. We never said so', starts: [100, 2100, 2500, 2800, 3200], runs: ['A1', 'B4'] },
])('the words "$text" are cut into $runs', ({ text, starts, runs }) => {
  const words = text.split(' ').map((text, at) => ({ text, startMs: starts[at] ?? 0, endMs: (starts[at] ?? 0) + 300 }))
  expect(splitWordsByLabel(words, SPANS).map((run) => `${run.label}${run.words.length}`)).toEqual(runs)
})

const [MARA, JON, KIM] = [
  [1, 0, 0.1],
  [0, 1, 0.1],
  [0.1, 0.1, 1],
]

test.each([
  { name: 'is good', check: { ok: true } },
  { name: 'is short', voicedMs: 1200, check: { ok: false, reason: 'too-quiet' } },
  { name: 'is quiet', levelDb: -60, check: { ok: false, reason: 'too-quiet' } },
  { name: 'holds no speech', vector: null, check: { ok: false, reason: 'too-quiet' } },
  { name: 'holds two voices', windows: [MARA, JON], check: { ok: false, reason: 'two-voices' } },
  { name: 'is of somebody who was added', vector: KIM, check: { ok: false, reason: 'sounds-like', personId: 'kim' } },
])('a sample that $name', ({ name: _, check, ...measured }) => {
  const sample = { vector: MARA, voicedMs: 4800, levelDb: -25, windows: [MARA, MARA, MARA], ...measured }
  const people = [
    { id: 'jon', vector: JON },
    { id: 'kim', vector: KIM },
  ]
  expect(checkVoiceSample(sample, people)).toEqual(check)
})

test.each([
  { name: 'one voice', windows: [MARA, MARA, MARA], ok: true, disagreeing: 0 },
  { name: 'two voices in turn', windows: [MARA, JON, MARA, JON], ok: false, disagreeing: 4 },
  { name: 'one stray window of five', windows: [MARA, MARA, JON, MARA, MARA], ok: true, disagreeing: 1 },
  { name: 'one stray window of three', windows: [MARA, JON, MARA], ok: false, disagreeing: 1 },
  { name: "somebody else's voice", windows: [JON, JON, JON], ok: false, disagreeing: 0 },
  { name: 'one window', windows: [MARA], ok: true, disagreeing: 0 },
  { name: "one window of somebody else's voice", windows: [JON], ok: false, disagreeing: 0 },
  { name: 'nothing', windows: [], ok: true, disagreeing: 0 },
])('a clip with $name', ({ windows, ok, disagreeing }) => {
  expect(clipIsOneVoice(windows, MARA, 0.5)).toMatchObject({ ok, disagreeing, windows: windows.length })
})
