/*
 * Runs the screenshot loop on fake time, with a hand-made recorder and a faked desktop bridge, and
 * judges it by what reaches `saveScreenshot`, the store and the report call. The sampled frames
 * decide whether the picture counts as changed, while the captured picture stays the same
 * throughout. The store outlives a single test, so its list is emptied before each.
 */
import { recorder } from '@bridge/namespaces/recorder'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChangeSample, RecorderScreenshot } from '../recorder/types'
import { startAutoShots } from './auto-shots'

const PICTURE: RecorderScreenshot = { dataUrl: 'data:image/png;base64,AA==', timestamp: 3000, width: 64, height: 36 }

/** One grey level all over. */
const frame = (luma: number) => ({ data: new Uint8Array(64 * 36).fill(luma), width: 64, height: 36 })

/**
 * The sampled frame stays the same until a test mocks another, so only the first sample shows
 * anything new.
 */
function fakeRecorder() {
  return {
    getSessionId: () => 's1',
    sampleChangeFrame: vi.fn(async (): Promise<ChangeSample> => ({ ok: true, seq: 1, frame: frame(20) })),
    captureScreenshot: vi.fn(async (): Promise<RecorderScreenshot | null> => PICTURE),
    stopChangeSampler: vi.fn(),
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  useScreenRecordingStore.setState({ screenshots: [] })
  // The answer drops `dataUrl` and reuses it as the id, so the first test can tell whether the
  // listed item carries the picture itself.
  fakeDesktop.handle(recorder.saveScreenshot, (_, { dataUrl, ...shot }) => ({ ...shot, id: dataUrl, filePath: '' }))
  fakeDesktop.handle(recorder.reportAudioHealthEvent, () => true)
})
afterEach(() => void vi.useRealTimers())

test('a screenshot is taken of the first picture and of each new one, and none in a pause', async () => {
  const screen = fakeRecorder()
  let isPaused = false
  const stop = startAutoShots(screen, () => isPaused)
  // Counts the saves since the test began, not those of this stretch: 1, 1, 2, 2 means one save,
  // none, one, none.
  const countAfter = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    return fakeDesktop.callsOf(recorder.saveScreenshot).length
  }
  expect(await countAfter(8)).toBe(1)
  screen.sampleChangeFrame.mockResolvedValue({ ok: true, seq: 2, frame: frame(200) })
  isPaused = true
  expect(await countAfter(8)).toBe(1)
  isPaused = false
  expect(await countAfter(8)).toBe(2)
  expect(fakeDesktop.callsOf(recorder.saveScreenshot)[1]).toEqual(['s1', { ...PICTURE, auto: true }])
  const [first] = useScreenRecordingStore.getState().screenshots
  expect(first).toMatchObject({ auto: true, timestamp: 3000 })
  expect(first).not.toHaveProperty('dataUrl')

  stop()
  screen.sampleChangeFrame.mockResolvedValue({ ok: true, seq: 3, frame: frame(90) })
  expect(await countAfter(8)).toBe(2)
})

test('they stop for good when the disk takes no more, and leave one report', async () => {
  const screen = fakeRecorder()
  fakeDesktop.handle(recorder.saveScreenshot, () => Promise.reject(new Error('ENOSPC')))
  startAutoShots(screen, () => false)
  await vi.advanceTimersByTimeAsync(30_000)
  // Thirty seconds leave room for far more tries. A failed save is not marked as a shot, so the
  // same picture is tried again until the fifth failure in a row.
  expect(screen.captureScreenshot.mock.calls.length).toBe(5)
  expect(screen.stopChangeSampler).toHaveBeenCalledTimes(1)
  expect(fakeDesktop.callsOf(recorder.reportAudioHealthEvent)).toMatchObject([
    [{ eventType: 'screen_recording_auto_screenshots_stopped', severity: 'warning', payload: { autoShots: 0 } }],
  ])
})
