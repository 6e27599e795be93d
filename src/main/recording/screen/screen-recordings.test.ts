import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { setCurrentUserId } from '@main/session'
import { ADA } from '@test/fixtures/database'
import { setUpStoredData } from '@test/fixtures/stored-data'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startScreenshots } from '../screenshots/start'
import { startScreenRecordings } from './start'

vi.setConfig({ testTimeout: 60_000 })

const PICTURE = 'testsrc2=size=320x180:rate=10:duration=12'
const TONE = 'sine=frequency=440:sample_rate=48000:duration=12'

/** As a page's recorder writes it: a WebM that tells neither its length nor where its parts are. */
function recordWebm(sources: string[], codecs: string[]): Buffer {
  const inputs = sources.flatMap((source) => ['-f', 'lavfi', '-i', source])
  return execFileSync('ffmpeg', ['-v', 'error', ...inputs, ...codecs, '-f', 'webm', '-'], { maxBuffer: 1e9 })
}

const VP8 = ['-c:v', 'libvpx', '-deadline', 'realtime', '-cpu-used', '8', '-g', '20']
const film = recordWebm([PICTURE, TONE], [...VP8, '-c:a', 'libopus'])

function chunksOf(media: Buffer, bytes = 10_000): Uint8Array[] {
  return Array.from({ length: Math.ceil(media.length / bytes) }, (_, index) =>
    media.subarray(index * bytes, (index + 1) * bytes),
  )
}

function setUp() {
  const { db, desktop, page, shell } = setUpStoredData()
  setCurrentUserId(ADA)
  const screenRecordings = startScreenRecordings()
  startScreenshots({ screenRecordings })
  onTestFinished(async () => screenRecordings.stop?.())
  const { recorder } = desktop
  const start = (options = {}) =>
    recorder.startRecording({ mimeType: 'video/webm', nativeVideo: false, canvasVideo: false, ...options })
  return { db, page, shell, recorder, start }
}

test('what a page recorded becomes a film that has its length', async () => {
  const { recorder, start } = setUp()
  const { sessionId } = await start()
  for (const chunk of chunksOf(film)) recorder.sendChunk(sessionId, chunk)
  await recorder.stopRecording(sessionId)
  const { mp4Path, duration } = await recorder.convertToMp4(sessionId)
  expect(duration).toBeCloseTo(12, 1)
  expect(existsSync(mp4Path ?? '')).toBe(true)
  const trimmed = await recorder.trimVideo(sessionId, 5, 10)
  // It begins with a key frame, of which there is one every two seconds.
  expect(trimmed.duration).toBeGreaterThanOrEqual(4.9)
  expect(trimmed.duration).toBeLessThanOrEqual(7.1)
  expect((await recorder.openUploadFile(sessionId, 'audio'))?.size).toBeGreaterThan(1000)
})
