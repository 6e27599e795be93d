/*
 * Tests the health checks of a capture on a fake clock, so that minutes of sound pass at once. The
 * rules that are pure functions get tables of samples, while the monitor, the microphone watch and
 * the wake lock run against fakes that record what was asked of them.
 */
import { getBreadcrumbs, initSentryRenderer } from '@renderer/lib/errors/reporting'
import { FakeCaptureGraph } from '@test/pages/fake-capture-graph'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { CaptureHealthMonitor } from './capture-health-monitor'
import {
  createDeadMicGuard,
  DEAD_AFTER_MS,
  MAX_REOPENS,
  MAX_SAMPLE_CREDIT_MS,
  tickDeadMicGuard,
} from './dead-mic-guard'
import { watchForDeadMic } from './dead-mic-watch'
import { RecentCounter } from './recent-counter'
import { MAX_WAKE_LOCK_REACQUIRES, ScreenWakeLock } from './screen-wake-lock'
import { stallFollowUpVerdict } from './stall-follow-up'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function watchedCapture() {
  // Real event targets with just the fields that the log lines read.
  const context = Object.assign(new EventTarget(), { state: 'running', sampleRate: 48_000 })
  const track = Object.assign(new EventTarget(), { readyState: 'live', muted: true, enabled: true })
  const parts = {
    contexts: { mix48k: context as AudioContext, none: null },
    tracks: { mic: track as MediaStreamTrack },
  }
  const lines: string[] = []
  const onRateLow = vi.fn()
  const log = { warn: (line: string) => lines.push(line) }
  const monitor = new CaptureHealthMonitor('[Test]', () => parts, { log, onRateLow }).attach()
  const feed = (frames: number, sample: number, everyMs = 100) => {
    for (let fed = 0; fed < frames; fed++) {
      vi.advanceTimersByTime(everyMs)
      // The first sample is zero in every frame, so one other sample is enough to count as sound.
      monitor.onPcmFrame(Int16Array.of(0, sample), 100)
    }
  }
  return { context, track, monitor, lines, onRateLow, feed }
}

test('the monitor logs a run of digital silence once, its end, and parts that stop until it is detached', () => {
  const { context, track, monitor, lines, feed } = watchedCapture()
  // 29 frames make 2,900 ms, just short of the 3 s limit, and the one with sound starts the count
  // again. The 35 that follow pass the limit at the 30th and warn only there.
  feed(29, 0)
  feed(1, 1)
  feed(35, 0)
  feed(2, 1)
  context.state = 'suspended'
  context.dispatchEvent(new Event('statechange'))
  monitor.detach()
  // Comes after `detach`, so it must not add a fourth line.
  track.dispatchEvent(new Event('ended'))

  expect(lines).toEqual([
    expect.stringContaining('exact digital silence'),
    '[Test] capture: audio is back; contexts[mix48k=running@48000 none=none] tracks[mic=live/muted]',
    expect.stringContaining('mix48k is now suspended'),
  ])
})

test('a clock that runs slow is reported once, and a pause is not taken for one', () => {
  const { monitor, onRateLow, feed } = watchedCapture()
  feed(300, 1)
  // Without the restart the window would span 80 s with 30 s of sound, a ratio of 0.375, and be
  // reported.
  vi.advanceTimersByTime(50_000)
  monitor.restartRateWindow()
  // The first frame only opens the window; the other 600 fill its 60 s at a ratio of 1.
  feed(601, 1)
  expect(onRateLow).not.toHaveBeenCalled()

  // 400 frames of 100 ms take 60 s at this pace, so 40 s of sound give 2/3. The remaining 600 show
  // that it is not reported twice.
  feed(1000, 1, 150)
  expect(onRateLow.mock.calls).toMatchObject([[{ ratio: expect.closeTo(2 / 3), windowMs: 60_000 }]])
})

test.each([
  { name: 'the first sample adds nothing', last: null, sample: {}, deadMs: 500 },
  { name: 'a late sample adds only so much', last: 0, sample: {}, deadMs: 500 + MAX_SAMPLE_CREDIT_MS },
  { name: 'sound starts the count again', last: 0, sample: { micRms: 0.001 }, deadMs: 0 },
  { name: 'a pause neither adds nor resets', last: 0, sample: { micRms: 1, paused: true }, deadMs: 500 },
  { name: 'an unread level changes nothing', last: 0, sample: { micRms: Number.NaN }, deadMs: 500 },
])('silent microphone: $name', ({ last, sample, deadMs }) => {
  // Begins with 500 ms of silence, so that a count that is kept can be told from one that is
  // reset. The late sample comes after 60 s but adds only 2 s.
  const guard = { ...createDeadMicGuard(), lastSampleMs: last, deadMs: 500 }
  const { state } = tickDeadMicGuard(guard, { nowMs: 60_000, micRms: 0, paused: false, ...sample })
  expect(state).toMatchObject({ deadMs, lastSampleMs: 60_000 })
})

test('a microphone that stays silent is opened again a few times, reported once, then left alone', async () => {
  initSentryRenderer()
  const graph = new FakeCaptureGraph()
  onTestFinished(() => graph.close())
  // The watch takes any other context state for a pause and would count nothing.
  vi.spyOn(graph.context, 'state', 'get').mockReturnValue('running')
  graph.setPaused(false)
  onTestFinished(watchForDeadMic(graph, 'session'))

  // 100 s, well beyond the 41 s or so until it gives up, so that a further attempt would show.
  await vi.advanceTimersByTimeAsync(10 * DEAD_AFTER_MS)

  // Without a device: the recording keeps the one that was chosen for it.
  expect(graph.micSwitches).toEqual(Array(MAX_REOPENS).fill(undefined))
  expect(getBreadcrumbs().filter(({ message }) => message === 'mic_dead_gave_up')).toHaveLength(1)
})

test('a wake lock that the browser takes away is asked for again a few times, and never after the recording', async () => {
  const sentinels: Partial<WakeLockSentinel>[] = []
  const request = async () => {
    sentinels.push({ release: vi.fn(async () => {}) })
    return sentinels.at(-1) as WakeLockSentinel
  }
  const lock = new ScreenWakeLock({ isRecording: () => true, elapsedMs: () => 0 }, { request })
  const takeAway = () => (sentinels.at(-1) as WakeLockSentinel).onrelease?.(new Event('release'))
  await lock.request()
  // Ten losses, to go past the limit on asking again.
  for (let time = 0; time < 10; time++) {
    takeAway()
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(sentinels).toHaveLength(1 + MAX_WAKE_LOCK_REACQUIRES)

  // The lock is released while this request is still pending, so the sentinel that arrives
  // afterwards has to be let go at once.
  const lateRequest = lock.request()
  lock.releaseScreenWakeLock()
  await lateRequest
  expect(sentinels.at(-1)?.release).toHaveBeenCalledOnce()
})

test('the counter forgets what lies before its window', () => {
  const counter = new RecentCounter(30)
  counter.add(1000)
  counter.add(1500, 2)
  counter.add(20_000)
  // All entries count at 20 s: 1 + 2 + 1 = 4. At 31.5 s only the one from 20 s is left.
  expect([20_000, 31_500, 60_000].map((now) => counter.total(now))).toEqual([4, 1, 0])

  counter.add(31_000)
  // The entries of 1.5 s are gone although they are 29.5 s old, so the window does not cut at the
  // exact millisecond. `lifetime` forgets nothing: 1 + 2 + 1 + 1 = 5.
  expect([counter.total(31_000), counter.lifetime]).toEqual([2, 5])
})

test.each([
  { lastPcmFrameAtMs: 10_950, framesNow: 110, verdict: { flowing: true, framesSinceStall: 100, pcmFrameAgeMs: 50 } },
  { lastPcmFrameAtMs: 900, framesNow: 10, verdict: { flowing: false, framesSinceStall: 0, pcmFrameAgeMs: 10_100 } },
  { lastPcmFrameAtMs: 0, framesNow: 0, verdict: { flowing: false, framesSinceStall: 0, pcmFrameAgeMs: -1 } },
])('after a stall at 1 s, with the last frame at $lastPcmFrameAtMs ms', ({ verdict, ...frames }) => {
  // The first case has 110 − 10 = 100 new frames, the last one 50 ms old. A last frame at 0 stands
  // for none so far and gives an age of −1.
  expect(stallFollowUpVerdict({ stallAtMs: 1000, nowMs: 11_000, framesAtStall: 10, ...frames })).toMatchObject(verdict)
})
