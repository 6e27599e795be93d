/*
 * Checks the path from window plan to numbered speakers without the engine or a worker. Made-up
 * voice vectors stand for clusters, so the expected speakers follow from the angles between them.
 * The later tests cover the planning of windows, the choice of voice pieces and the scheduling in
 * `runWindows`.
 */
import { weightedCentroid } from '@shared/speakers/vectors'
import { expect, test } from 'vitest'
import { embeddingPieces } from './engine-runs'
import { labelSinglePassDiarization, labelWindowedDiarization, validSpeakerCount } from './label'
import type { WindowResult } from './protocol'
import { runWindows } from './sherpa-onnx-diarizer'
import { CHUNKED_DIARIZE_MIN_SEC, diarizeWindowConcurrency, planDiarizeWindows } from './windows'

/**
 * All measured voices have a length of about 1, so the products are the likenesses: `a` with
 * `almostA` 0.99, with `likeA` 0.6, with `b` 0. `likeA` is nearer to `c`, at 0.8.
 */
const VOICES = {
  a: [1, 0, 0],
  almostA: [0.99, 0.14, 0],
  likeA: [0.6, 0, 0.8],
  b: [0, 1, 0],
  c: [0, 0, 1],
  unmeasured: null,
}
type Voice = keyof typeof VOICES

/** Windows of 100 s that overlap by 10 s. In each, the voices take turns of 10 s and are clusters of their own. */
function windowsOf(voicesByWindow: Voice[][]): WindowResult[] {
  return voicesByWindow.map((voices, index) => {
    const startSec = index * 90
    // Later turns are a little shorter: in window 1 the first runs from 100 to 110, the second
    // from 110 to 119.9. None touches an overlap, so clipping to the owned range cuts nothing.
    // Engine speakers count down from 7, which would show if they reached the result unchanged.
    const turn = (at: number) => ({ start: startSec + 10 + at * 10, end: startSec + 20 + at * 10 - at / 10 })
    return {
      window: { index, startSec, endSec: startSec + 100 },
      segments: voices.map((_, at) => ({ ...turn(at), speaker: 7 - at })),
      clusters: voices.map((voice, at) => ({ speaker: 7 - at, speechSec: 10, embedding: VOICES[voice] })),
    }
  })
}

// `speakers` has one digit for each turn in order of time. For a, b and then b, a that is 0110.
test.each<{ name: string; windows: Voice[][]; numSpeakers?: number; maxSpeakers?: number; speakers: string }>([
  {
    name: 'voices are followed across windows',
    windows: [
      ['a', 'b'],
      ['b', 'a'],
    ],
    speakers: '0110',
  },
  {
    name: 'a third person stays one',
    windows: [
      ['a', 'b', 'c'],
      ['c', 'a'],
    ],
    speakers: '01220',
  },
  { name: 'a voice that the engine split is joined', windows: [['a', 'b', 'almostA'], ['b']], speakers: '0101' },
  { name: 'similar voices in one window stay apart', windows: [['a', 'likeA'], ['a']], speakers: '010' },
  { name: 'similar voices in two windows are one', windows: [['a'], ['likeA']], speakers: '00' },
  { name: 'a count keeps them apart', windows: [['a'], ['likeA']], numSpeakers: 2, speakers: '01' },
  { name: 'a count joins the most alike', windows: [['a'], ['b'], ['likeA']], numSpeakers: 2, speakers: '010' },
  { name: 'a bound joins by voice, not by time', windows: [['a', 'b', 'likeA'], []], maxSpeakers: 2, speakers: '010' },
  { name: 'an unmeasured cluster joins its neighbour', windows: [['a'], ['unmeasured', 'b']], speakers: '011' },
  { name: 'silence has no speakers', windows: [[], []], speakers: '' },
])('$name', ({ windows, speakers, numSpeakers, maxSpeakers }) => {
  const labelled = labelWindowedDiarization(windowsOf(windows), { numSpeakers, maxSpeakers })
  expect(labelled.map(({ speaker }) => speaker).join('')).toBe(speakers)
})

// Two unmeasured clusters stay two speakers, as there is no voice to compare, unless a bound
// forces them together.
test.each<{ voices: Voice[]; maxSpeakers?: number; speakers: string }>([
  { voices: ['a', 'b', 'almostA'], speakers: '010' },
  { voices: ['unmeasured', 'unmeasured'], speakers: '01' },
  { voices: ['unmeasured', 'unmeasured'], maxSpeakers: 1, speakers: '00' },
])('one pass over $voices gives $speakers', ({ voices, maxSpeakers, speakers }) => {
  const labelled = windowsOf([voices]).flatMap((result) => labelSinglePassDiarization(result, { maxSpeakers }))
  expect(labelled.map(({ speaker }) => speaker).join('')).toBe(speakers)
})

test('speech in an overlap counts once', () => {
  // Each window is one long turn, so 90 to 100 is heard twice. The boundary is (100 + 90) / 2 =
  // 95.
  const results = windowsOf([['a'], ['a']]).map((result) => ({
    ...result,
    segments: [{ start: result.window.startSec, end: result.window.endSec, speaker: 7 }],
  }))
  expect(labelWindowedDiarization(results)).toEqual([
    { start: 0, end: 95, speaker: 0 },
    { start: 95, end: 190, speaker: 0 },
  ])
})

test('windows are equally long, overlap, and cover the recording', () => {
  // (13620 - 30) / 870 is 15.6, so 16 windows. The step is 13590 / 16 = 849.375, and the overlap
  // of 30 makes each 879.375 long.
  const plan = planDiarizeWindows(13_620, { chunkSec: 900, overlapSec: 30 })
  expect(plan.map(({ startSec, endSec }) => endSec - startSec)).toEqual(Array(16).fill(879.375))
  expect([plan[0]?.startSec, plan[1]?.startSec, plan.at(-1)?.endSec]).toEqual([0, 849.375, 13_620])
  // A recording of exactly the minimum is not cut; it must be longer.
  expect(planDiarizeWindows(CHUNKED_DIARIZE_MIN_SEC)).toHaveLength(1)
})

// The smallest limit wins. 24 processors would allow 6, but 4 is the most; 2.5 GiB allow 2.
// Without free memory one window still runs, and an unknown number of processors counts as enough
// for one.
test.each([
  [24, 64, 4],
  [8, 64, 2],
  [2, 64, 1],
  [24, 2.5, 2],
  [24, 0, 1],
  [Number.NaN, 64, 1],
])('%d processors and %d GiB run %d windows at once', (processors, gibibytes, count) => {
  expect(diarizeWindowConcurrency(processors, gibibytes * 2 ** 30)).toBe(count)
})

test('a count is a whole number from 1 to 20', () => {
  // Fractions are cut off, so 3.7 gives 3. Text is refused even when it reads as a number.
  expect([0, 21, '3', Number.NaN, 3.7, 20].map(validSpeakerCount)).toEqual([null, null, null, null, 3, 20])
})

test('a voice is measured where it speaks alone, each piece by its length', () => {
  const own = [
    [0, 40],
    [50, 51.5],
    [60, 60.9],
  ].map(([start = 0, end = 0]) => ({ start, end, speaker: 0 }))
  // The other speaker cuts 0 to 40 at 10 and 12. Of 12 to 40 the middle 15 s are taken, 26 plus
  // and minus 7.5. The piece of 1.5 s stays whole, the one of 0.9 s is left out.
  expect(embeddingPieces([...own, { start: 10, end: 12, speaker: 1 }], 0)).toEqual([
    { start: 18.5, end: 33.5 },
    { start: 50, end: 51.5 },
  ])
  // Vectors are brought to length 1 before they are weighted, so the 9 has no extra pull: [3, 4] /
  // 5 gives [0.6, 0.8].
  expect(
    weightedCentroid([
      { v: [9, 0], weight: 3 },
      { v: [0, 1], weight: 4 },
    ]),
  ).toEqual([0.6, 0.8])
  // A zero vector has no direction, so there is no centroid.
  expect(weightedCentroid([{ v: [0, 0], weight: 1 }])).toBeNull()
})

test('after a window fails no other starts, and the error waits for those that run', async () => {
  const events: string[] = []
  const run = async (window: number) => {
    events.push(`start ${window}`)
    if (window === 2) throw new Error('second failed')
    // Keeps windows 1 and 3 running while 2, which throws before any wait, has already failed.
    await new Promise(setImmediate)
    events.push(`end ${window}`)
  }
  await expect(runWindows([1, 2, 3, 4], 3, run)).rejects.toThrow('second failed')
  // Window 4 never starts, although the failure freed a place. Both ends are listed before the
  // rejection is seen.
  expect(events).toEqual(['start 1', 'start 2', 'start 3', 'end 1', 'end 3'])
})
