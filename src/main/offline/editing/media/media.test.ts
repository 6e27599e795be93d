/*
 * Checks the reading of ffmpeg's silence lines, the export of chosen parts and the schema that
 * guards the ranges. The export runs the real ffmpeg on sound it generates, then probes the length
 * and streams of the result.
 */
import { execFileSync } from 'node:child_process'
import { renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { keptRanges } from '@bridge/schemas/editing'
import { parseOwnPath } from '@main/files/own-folders'
import { ProbeCache } from '@main/media/probe'
import { asStagingId } from '@shared/ids'
import { ADA } from '@test/fixtures/database'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, test, vi } from 'vitest'
import { exportCut } from './export-cut'
import { parseSilenceDetect } from './silences'

const ID = asStagingId('a')

/** Sound in every other two seconds. */
const TONES = "aevalsrc='0.5*sin(880*PI*t)*lt(mod(t,4),2)':s=16000:d=11"
/**
 * A second input, placed between the tones and the output path, so that the file gets a picture as
 * well.
 */
const PICTURE = ['-f', 'lavfi', '-i', 'testsrc=size=32x32:rate=10:d=11']

/**
 * Writes the generated sound to the path of a stored recording, with the extension swapped. A path
 * outside the app's own folders fails the test at once.
 */
function setUpMedia(extension = '.wav', ...options: string[]) {
  const stored = setUpStoredData()
  const { audioPath } = addLocalRecording(stored.db, stored.userDataDir, ADA, { clientStagingId: ID })
  const path = audioPath.replace(/\.wav$/, extension)
  execFileSync('ffmpeg', ['-y', '-v', 'error', '-f', 'lavfi', '-i', TONES, ...options, path])
  return { ...stored, media: parseOwnPath(path) ?? expect.unreachable() }
}

// The recording lasts 9 seconds. A start just below zero becomes 0, a start without an end runs to
// 9, and a stretch without length is dropped. After that drop nothing is open, so the end at 5
// adds nothing.
test.each([
  {
    about: 'pairs',
    lines: ['silence_start: -0.02', 'silence_end: 3.25 | x', 'silence_start: 5'],
    found: [
      [0, 3.25],
      [5, 9],
    ],
  },
  { about: 'an end that is no later', lines: ['silence_start: 4', 'silence_end: 4', 'silence_end: 5'], found: [] },
  { about: 'a second start', lines: ['silence_start: 1', 'silence_start: 2', 'silence_end: 3'], found: [[2, 3]] },
  { about: 'a start past the end', lines: ['silence_start: 9'], found: [] },
])('ffmpeg reports $about', ({ lines, found }) => {
  expect(parseSilenceDetect(lines, 9)).toEqual(found.map(([start, end]) => ({ start, end })))
})

test.each([
  { extension: '.wav', options: [], hasVideo: false },
  { extension: '.webm', options: PICTURE, hasVideo: true },
])(
  'chosen parts of a $extension file become one MP4, however many they are',
  async ({ extension, options, hasVideo }) => {
    const { media, userDataDir } = setUpMedia(extension, ...options)
    // The space and the apostrophe have to survive the way to ffmpeg.
    const target = join(userDataDir, "the cut's.mp4")
    const onProgress = vi.fn()
    const run = { hasVideo, signal: new AbortController().signal, onProgress }
    // More than one run of ffmpeg takes.
    const many = Array.from({ length: 105 }, (_, index) => ({ start: index / 10, end: index / 10 + 0.1 }))
    for (const [ranges, length] of [
      [
        [
          { start: 4, end: 6 },
          { start: 0, end: 2 },
        ],
        4,
      ],
      [many, 10.5],
    ] as const) {
      // The first list is out of order, so it goes through the schema before exportCut, which
      // needs order of time. The second takes two runs and a join: 105 pieces of 0.1 seconds make
      // 10.5.
      await exportCut(media, keptRanges.parse(ranges), target, run)
      expect(onProgress).toHaveBeenLastCalledWith(100)
      const cut = join(userDataDir, 'offline-staging', `${length}.mp4`)
      renameSync(target, cut)
      const probe = await new ProbeCache().probe(cut)
      expect(probe).toMatchObject({ hasAudio: true, hasVideo })
      // Encoded frames don't end exactly where a range does, so the length may be off a little.
      expect(Math.abs((probe?.duration ?? 0) - length)).toBeLessThan(0.5)
      rmSync(cut)
    }
  },
)

test('one range that makes no sense refuses the whole cut', () => {
  const range = { start: 1, end: 2 }
  // Each bad entry stands beside a good one, so a schema that merely dropped it would fail here.
  for (const bad of [{ start: 1, end: 1 }, { start: -1, end: 2 }, { start: 'x', end: 2 }, null]) {
    expect(keptRanges.safeParse([range, bad]).success).toBe(false)
  }
  expect(keptRanges.safeParse(Array(20_001).fill(range)).success).toBe(false)
})
