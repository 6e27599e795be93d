/*
 * Checks that invented phrases and words are taken out of a transcript only where the audio holds
 * no speech, and that real ones stay. The file tests hand `dropHallucinatedSegments` a reader that
 * makes up samples on request. The live tests first play a `Sound` through `listenTo`, which fills
 * the energy timeline and the silence gate, and then judge words against them. No recording is
 * needed, since constant levels stand for silence, room tone and voice.
 */
import { describe, expect, test } from 'vitest'
import { createSpeechEnergyTimeline, observeEnergyFrame } from '../audio/energy-timeline'
import { createSilenceGateState, FLOOR_PRIMING_SEC, observeFrame, speechThresholdRms } from '../audio/silence-gate'
import { dropHallucinatedSegments } from './file-hallucinations'
import { findCreditPhraseRuns, isKnownHallucinationText } from './known-hallucinations'
import { dropKnownHallucinationsOnQuietAudio } from './live-hallucinations'
import { describeSuppression, dropWordsOnSilentSpans } from './silent-spans'

/**
 * Sample values on the 16-bit scale. A frame filled with one value has that value as its RMS, so
 * the levels compare directly with the thresholds.
 */
const [MUTED, ROOM, MURMUR, SPEECH] = [0, 6, 100, 4000]
const CREDIT = 'Sous-titrage Société Radio-Canada'

type Sound = [seconds: number, level: number][]

const word = (text: string, start: number, end: number) => ({ text, start, end })
const segment = (text: string, start: number, end: number) => ({ text, start, end, words: [] })
const textOf = (words: { text: string }[]) => words.map(({ text }) => text).join(' ')

function listenTo(sound: Sound) {
  const timeline = createSpeechEnergyTimeline()
  let gate = createSilenceGateState()
  for (const [seconds, level] of sound) {
    const frame = new Int16Array(1600).fill(level)
    // A frame is 1600 samples, 0.1 s at 16 kHz, so ten make a second; 13 seconds are 130 frames.
    for (let count = 0; count < seconds * 10; count++) {
      // Comes before `observeFrame`, because `samplesObserved` is still the start of this frame
      // and the threshold rests on the frames before it.
      observeEnergyFrame(timeline, gate.samplesObserved, frame, speechThresholdRms(gate))
      gate = observeFrame(gate, frame)
    }
  }
  return {
    timeline,
    gate: { gateSamplesObserved: gate.samplesObserved, currentThresholdRms: speechThresholdRms(gate) },
  }
}

test('known phrases are recognised only when nothing else is said', () => {
  const texts = [` ${CREDIT} Merci.`, 'MERCI ! merci', 'Merci, Anne.', 'On commence dans une minute.', ' … ']
  expect(texts.map(isKnownHallucinationText)).toEqual([true, true, false, false, false])
  const words = `bonjour ${CREDIT} ! merci`.split(' ').map((text) => ({ text }))
  expect(findCreditPhraseRuns(words)).toEqual([{ from: 1, to: 5 }])
})

describe('in a file', () => {
  const isSpoken = (time: number) => (time >= 4.2 && time < 5) || (time >= 6 && time < 7.6)
  const readSamples = async (start: number, end: number) =>
    Float32Array.from({ length: (end - start) * 16_000 }, (_, index) => {
      // Fractions, as a `SampleReader` returns them; the guard multiplies them by 32,768 again and
      // gets 4000 or 6.
      return (isSpoken(start + index / 16_000) ? SPEECH : ROOM) / 32_768
    })

  test('known phrases go only where nobody spoke', async () => {
    const invented = [segment(CREDIT, 0, 3), segment('Merci.', 10, 14)]
    // The "Merci." at 8.3 stays because it is judged from 7.3 on, one second early, and so meets
    // 0.3 s of the speech that ends at 7.6; 0.15 s is enough.
    const real = [
      segment('Merci.', 4.2, 5),
      segment('Thanks for watching.', 6, 7.6),
      segment('Merci.', 8.3, 9),
      segment('On commence dans une minute.', 15, 17),
    ]
    expect((await dropHallucinatedSegments([...invented, ...real], readSamples)).kept).toEqual(real)
  })

  test("a neighbour's speech saves no phrase beside it, and costs none under it", async () => {
    // The "Merci." at 7.7 is judged from 6.7 on, but the speech up to 7.6 belongs to the
    // neighbour, so it goes. "Thank you." lies under that neighbour and stays, as speech within
    // its own times counts.
    const real = [segment('It starts in a minute.', 3, 7.6), segment('Thank you.', 4.2, 5)]
    expect((await dropHallucinatedSegments([...real, segment('Merci.', 7.7, 9)], readSamples)).kept).toEqual(real)
  })

  test('everything stays when the audio cannot be read', async () => {
    const segments = [segment(CREDIT, 0, 3)]
    expect((await dropHallucinatedSegments(segments, () => Promise.reject(new Error('gone')))).kept).toEqual(segments)
    // No samples give no verdict, which keeps the segment just as a failed read does.
    expect((await dropHallucinatedSegments(segments, async () => new Float32Array())).kept).toEqual(segments)
  })
})

describe('live', () => {
  // biome-ignore format: a table
  test.each<[string, Sound, ReturnType<typeof word>[], boolean]>([
    ['on speech', [[13, SPEECH]], [word('thank', 8, 8.4)], true],
    ['stamped just before speech', [[5, ROOM], [8, SPEECH]], [word('Quick', 4.95, 4.95)], true],
    ['of which one is on speech', [[3, ROOM], [2, SPEECH], [8, ROOM]], [word('thank', 3.5, 4.5), word('you', 6, 9)], true],
    ['before the room is known', [[13, ROOM]], [word('hello', 0.2, 0.6)], true],
    ['after all that was heard', [[13, ROOM]], [word('hello', 40, 41)], true],
    ['older than the history', [[660, ROOM]], [word('hello', 5, 6)], true],
    ['with impossible times', [[13, ROOM]], [word('hello', 6, 5)], true],
    ['on room tone where speech was ten minutes ago', [[60, SPEECH], [600, ROOM]], [word('hello', 630, 631)], false],
    ['on a muted microphone', [[66, MUTED]], [word('thank', 0, 30), word('you', 30, 66)], false],
  ])('words %s', (_, sound, words, stay) => {
    const { kept } = dropWordsOnSilentSpans(listenTo(sound).timeline, words, { suppressFromSec: FLOOR_PRIMING_SEC })
    expect(kept).toEqual(stay ? words : [])
  })

  test('a suppressed word is logged with its evidence', () => {
    const { timeline } = listenTo([
      [3, ROOM],
      [2, SPEECH],
      [8, ROOM],
    ])
    // Half a second on both sides makes 6.5 to 8.5, the 20 buckets of 0.1 s in the log line.
    const { suppressed } = dropWordsOnSilentSpans(timeline, [word('you', 7, 8)], { suppressFromSec: 2 })
    expect(suppressed.map(describeSuppression)).toEqual([
      '3 letters [7.00-8.00] spanRms=6.0 loudestBucketRms=6.0 peak=6 speechThresholdRms=20.0 probe=0.5s-padded/20buckets/0speech nearestSpeech=2.1s',
    ])
  })

  // biome-ignore format: a table
  test.each<[string, Sound, string, string]>([
    ['on room tone goes', [[4, ROOM], [4, SPEECH]], `${CREDIT} bonjour`, 'bonjour'],
    ['far under the loudest voice goes', [[0.1, ROOM], [4, MURMUR], [4, SPEECH]], 'Merci.', ''],
    ['by a quiet speaker stays', [[0.1, ROOM], [8, MURMUR]], 'Merci.', 'Merci.'],
    ['on speech stays', [[8, SPEECH]], CREDIT, CREDIT],
    ['stays while the room is unknown', [[1.5, ROOM]], 'Merci.', 'Merci.'],
  ])('a known phrase %s', (_, sound, heard, shown) => {
    const { timeline, gate } = listenTo(sound)
    // Each word lasts a second: the credit takes 0 to 3 and "bonjour" 3 to 4, also on room tone,
    // yet it stays as it is no known phrase.
    const words = heard.split(' ').map((text, index) => word(text, index, index + 1))
    expect(textOf(dropKnownHallucinationsOnQuietAudio(timeline, words, gate).kept)).toBe(shown)
  })
})
