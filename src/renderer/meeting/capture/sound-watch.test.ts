/*
 * Runs the sound watchers on fake intervals and a fake clock, so minutes of a meeting pass at
 * once. Tests set levels in the meeting store or on a fake capture graph, move the clock, and then
 * read what the watcher put in its store or what the hook returns. These stores outlive a single
 * test, so the watch is stopped and the meeting reset after each one.
 */
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { FakeCaptureGraph } from '@test/pages/fake-capture-graph'
import { renderHook } from '@test/pages/render'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { useMacSystemAudioStore, watchMacSystemAudio } from './mac-system-audio-watch'
import { SOUND_SOURCES, useSilenceStore, watchSilence } from './silence-watch'
import {
  meetingSoundWarningText,
  stopWatchingMeetingSound,
  useMeetingSoundStore,
  watchMeetingSound,
} from './sound-watch'
import { useSystemAudioMissing } from './use-system-audio-missing'

beforeEach(() => {
  // The performance clock is faked together with the intervals because the samples take their time
  // from it. setTimeout stays real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] })
  useMeetingStore.setState({ meetingSessionId: 'm1', status: 'recording' })
})
afterEach(() => {
  stopWatchingMeetingSound()
  useMeetingStore.getState().reset()
  vi.useRealTimers()
})

test('sound that is lost is mixed anew, and it is said when it went, that it stayed away, and that it came back', () => {
  const graph = new FakeCaptureGraph()
  onTestFinished(() => graph.close())
  const rebuild = vi.spyOn(graph, 'rebuildSavedMix')
  graph.setPaused(false)
  watchMeetingSound('m1', () => graph)
  // Feeds the graph before each second of the clock, so the recorded position has moved on by the
  // time the watch looks at it.
  function record(seconds: number, microphone: number, mix: number) {
    Object.assign(graph.levels, { microphone, mix })
    for (let second = 0; second < seconds; second++) {
      graph.feed(10)
      vi.advanceTimersByTime(1000)
    }
    const { event } = useMeetingSoundStore.getState()
    return event && `${meetingSoundWarningText(event).severity}: ${meetingSoundWarningText(event).text}`
  }

  // A silent mix is no loss while the inputs are silent too.
  expect(record(200, 0, 0)).toBeNull()
  graph.setPaused(true)
  // The inputs have sound and the mix has none, but paused time is not counted as recorded.
  expect(record(60, 0.1, 0)).toBeNull()
  graph.setPaused(false)
  expect(record(62, 0.1, 0.1)).toBeNull()
  expect(rebuild).not.toHaveBeenCalled()
  // The sound went after 200 + 62 recorded seconds, which is 262 s or 4:22; the paused minute is
  // left out. The message names that moment, not the later one at which the loss was noticed.
  expect(record(12, 0.1, 0)).toMatch(/^warning: .* no sound since 4:22/)
  expect(record(20, 0.1, 0)).toMatch(/^error: .* 4:22 .* not come back/)
  expect(rebuild).toHaveBeenCalledTimes(3)
  expect(record(1, 0.1, 0.1)).toMatch(/^warning: The sound is back.* 4:22/)

  // The meeting is no longer live, so the next tick clears the event and removes its own timer.
  useMeetingStore.setState({ status: 'enhancing' })
  expect([record(1, 0, 0), vi.getTimerCount()]).toEqual([null, 0])
})

test.each([
  { lost: undefined, silent: ['mic', 'system'] },
  { lost: 'mic-ended', silent: ['system'] },
  { lost: 'system-ended', silent: ['mic'] },
  { lost: 'all-ended', silent: [] },
] as const)('a source that is gone is not called silent, too: $lost', ({ lost, silent }) => {
  useMeetingStore.setState({ audioSourceDegradedReason: lost })
  onTestFinished(watchSilence())
  // Long enough for both windows, 45 s for the microphone and 60 s for the computer's sound.
  vi.advanceTimersByTime(70_000)
  expect(SOUND_SOURCES.filter((name) => useSilenceStore.getState()[name].warning)).toEqual(silent)
})

test('missing computer sound is noticed without a new level, and a pause does not count', async () => {
  const { result } = renderHook(useSystemAudioMissing)
  useMeetingStore.setState({ micLevel: 0.1 })
  // The level was set once and doesn't change again, so the passing time has to be noticed by the
  // timer.
  vi.advanceTimersByTime(30_000)
  await expect.poll(() => result.current).toBe(true)

  useMeetingStore.setState({ status: 'paused', micLevel: 0 })
  vi.advanceTimersByTime(60_000)
  await expect.poll(() => result.current).toBe(false)
})

test('on macOS the computer’s sound is not called missing while it is still joining the microphone', () => {
  const graph = new FakeCaptureGraph(['microphone', 'system'])
  // A bus without a track stands for computer sound that is still on its way.
  graph.tracks.system = null
  vi.spyOn(recordingManager, 'getCaptureGraph').mockReturnValue(graph)
  onTestFinished(() => {
    vi.restoreAllMocks()
    return graph.close()
  })
  graph.setPaused(false)
  const stop = watchMacSystemAudio()
  onTestFinished(stop)
  const verdictAfter = (ms: number) => {
    vi.advanceTimersByTime(ms)
    return useMacSystemAudioStore.getState().verdict
  }
  expect(verdictAfter(10_000)).toBeNull()
  // With neither bus nor track, no sound is going to join, so the next sample, at most 2 s later,
  // gives the verdict.
  graph.buses.system = null
  expect(verdictAfter(2000)).toBe('missing')
  stop()
  expect(useMacSystemAudioStore.getState().showing).toBe(false)
})
