/*
 * Feeds invented levels and PCM to three sound detectors and checks when they answer true. No
 * clock runs: time is passed in as a number or follows from the samples in a frame, so the spacing
 * used here decides the expected results.
 */
import { describe, expect, test } from 'vitest'
import { FrozenCaptureDetector } from './frozen-capture-detector'
import { MicSpeechMeter } from './mic-speech-meter'
import { SustainedSoundMeter } from './sustained-sound-meter'

describe('speech at the microphone', () => {
  const varying = (level: number, index: number) => level + (index % 2) / 10_000

  test.each<[string, (index: number) => number, boolean]>([
    ['two seconds of speech', (index) => varying(index < 16 ? 0.08 : 0.002, index), true],
    ['half a second in every five', (index) => varying(index % 40 < 4 ? 0.08 : 0.002, index), false],
    ['key clicks', (index) => (index % 2 ? 0.3 : 0.002), false],
    ['room noise', (index) => varying(0.005, index), false],
    ['an analyser stuck on a loud level', () => 0.08, false],
  ])('%s', (_name, levelAt, isHeard) => {
    const meter = new MicSpeechMeter()
    // 240 samples 125 ms apart fill six windows of 5 seconds. Sixteen loud samples make 15 gaps,
    // or 1875 ms of the 1000 needed, while four make only 375 ms.
    const results = Array.from({ length: 240 }, (_, index) => meter.sample(levelAt(index), index * 125))
    expect(results.includes(true)).toBe(isHeard)
  })

  test('a long gap between samples does not count as speech, and a reset forgets what was heard', () => {
    const meter = new MicSpeechMeter({ minSpeechMs: 400 })
    // The gap of 4000 ms is credited as 250, short of 400. The next 200 ms bring it to 450.
    expect([meter.sample(0.1, 0), meter.sample(0.2, 4000), meter.sample(0.1, 4200)]).toEqual([false, false, true])
    meter.reset()
    expect(meter.sample(0.2, 4300)).toBe(false)
  })
})

test.each([
  ['an unbroken run', '###############', 14],
  ['a short dip counts in the run', '######....#####', 14],
  ['a long dip starts over', '##########.....##########', -1],
  ['silence before a run does not count', '....############', -1],
])('sustained sound: %s', (_name, frames, firstHeardAt) => {
  const meter = new SustainedSoundMeter()
  // A frame of 1600 samples lasts 100 ms, so 1500 ms are reached at index 14. A dip of four frames
  // is exactly the 400 ms allowed, and a fifth resets the run.
  const results = [...frames].map((frame) => meter.feed(new Int16Array(1600).fill(frame === '#' ? -3000 : 50)))
  expect(results.indexOf(true)).toBe(firstHeardAt)
})

describe('a frozen capture', () => {
  function detectorAfter(...samples: number[][]) {
    const detector = new FrozenCaptureDetector()
    for (const [index, levels] of samples.entries()) detector.sample(levels, (index + 1) * 1000)
    return detector
  }

  test('counts from the first repeated level, and only while the PCM is silent', () => {
    // The samples lie at 1000 to 4000 ms. The repeat is noticed at 3000 but dated back to 2000, so
    // 5000 ms are over at 7000.
    const detector = detectorAfter([0.3, 0], [0.1, 0], [0.1, 0], [0.1, 0])
    expect(detector.isFrozen(6999, 0, 5000)).toBe(false)
    expect(detector.isFrozen(7000, 0, 5000)).toBe(true)
    expect(detector.isFrozen(7000, 6900, 5000)).toBe(false)
  })

  test.each([
    { name: 'true silence', first: [0, 0], last: [0, 0] },
    { name: 'one moving source', first: [0.1, 0.2], last: [0.1, 0.3] },
    { name: 'a lost source', first: [0.1, 0.2], last: [0.1] },
  ])('is not reported for $name', ({ first, last }) => {
    expect(detectorAfter(first, first, last).isFrozen(60_000, 0)).toBe(false)
  })
})
