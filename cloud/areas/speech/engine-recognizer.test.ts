import { expect, test } from 'vitest'
import { startAtOnsets } from './engine-recognizer'

/** A hiss of three seconds, with a voice in the second one. */
const SAMPLES = Int16Array.from({ length: 48_000 }, (_, at) => (at >= 16_000 && at < 32_000 ? 5000 : 20))

test.each([
  { word: 'begins in the pause before it', stamped: [0.1, 1.2], moved: [1, 1.2] },
  { word: 'ends just before the voice', stamped: [0.1, 0.9], moved: [1, 1] },
  { word: 'is stamped right', stamped: [1.3, 1.6], moved: [1.3, 1.6] },
  { word: 'lies in the pause after it', stamped: [2.2, 2.4], moved: [2.2, 2.4] },
])('a word that $word gets the times $moved', ({ stamped: [start = 0, end = 0], moved }) => {
  expect(startAtOnsets([{ start, end }], SAMPLES).flatMap(({ start, end }) => [start, end])).toEqual(moved)
})
