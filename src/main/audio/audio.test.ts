/*
 * Runs the extractor with the real ffmpeg programs on tiny videos made for each test, so `ffmpeg`
 * must be on the path. One test follows a good extraction through reading and cleaning up, the
 * other queues one job for each kind of failure. Both end by checking that no temporary file is
 * left.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, readdirSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getUserDataDir } from '@main/shell'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { beforeEach, expect, test } from 'vitest'
import { AudioExtractor, cleanupExtract, readExtractedAudio } from './extractor'

beforeEach(() => void installFakeShell())

function writeVideo({ hasSound }: { hasSound: boolean }): string {
  const path = join(temporaryFolder(), '-"talk".mkv')
  const sources = ['color=size=16x16:rate=1:duration=2', ...(hasSound ? ['sine=duration=2'] : [])]
  execFileSync('ffmpeg', ['-v', 'error', ...sources.flatMap((source) => ['-f', 'lavfi', '-i', source]), path])
  return path
}

function leftovers(): string[] {
  const folder = join(getUserDataDir(), 'temporary')
  return existsSync(folder) ? readdirSync(folder) : []
}

test("a video's sound is extracted, read and cleaned up; no other file is", async () => {
  const video = writeVideo({ hasSound: true })
  const percents: number[] = []
  const { outputPath, sizeBytes, durationSec } = await new AudioExtractor().extractAudio(video, 'a', (percent) =>
    percents.push(percent),
  )
  expect(durationSec).toBeCloseTo(2, 0)
  expect(percents.at(-1)).toBeGreaterThan(90)
  const whole = await readExtractedAudio(outputPath)
  expect(whole).toHaveLength(sizeBytes)
  expect(await readExtractedAudio(outputPath, 4, 8)).toEqual(whole.subarray(4, 8))

  // One byte over the limit of 500 * 1024 * 1024 = 524,288,000. Truncating upwards grows the file
  // without a long recording.
  truncateSync(outputPath, 524_288_001)
  await expect(readExtractedAudio(outputPath)).rejects.toThrow('file too large')
  await expect(readExtractedAudio(video)).rejects.toThrow('refused unowned path')
  // The second path is not an extract, so its cleanup only logs a warning and the video stays.
  await Promise.all([cleanupExtract(outputPath), cleanupExtract(video)])
  expect([leftovers(), existsSync(video)]).toEqual([[], true])
})

test('every failure has its code, leaves no file, and does not hold up the next job', async () => {
  const extractor = new AudioExtractor()
  const text = join(temporaryFolder(), 'notes.mp4')
  writeFileSync(text, 'not a video')
  const inputs = [writeVideo({ hasSound: false }), text, `${text}.gone`, writeVideo({ hasSound: true })]
  // All four are requested at once but run in turn. Only the last gets as far as reporting
  // progress, and its first report cancels it.
  const jobs = inputs.map((input, index) =>
    extractor.extractAudio(input, `${index}`, () => extractor.cancelExtract('3')).catch(({ code }) => code),
  )
  expect(await Promise.all(jobs)).toEqual(['no_audio_stream', 'extraction_failed', 'extraction_failed', 'cancelled'])
  expect(leftovers()).toEqual([])
})
