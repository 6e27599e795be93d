/*
 * Tests the way of a preview from the decision to start, through the run, to the words kept for
 * the editor. ScreenPreview runs here against a fake manager but with the real recording store, so
 * changing that store plays the part of the recorder. The decision, the kept transcripts and the
 * mapping of lines and names are called directly.
 */
import { createCaptureState } from '@renderer/lib/live/capture-state'
import type { LocalStopResult } from '@renderer/lib/live/device/recording'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { AppError } from '@shared/errors'
import { NO_HANDLER } from '@shared/page-transport'
import type { LiveTranscriptFallback } from '@shared/recordings/live-fallback'
import type { Seconds } from '@shared/time/durations'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { forgetScreenLiveTranscript, rememberScreenLiveTranscript, screenLiveTranscriptFor } from './kept-transcripts'
import { previewSpeakerNames, previewTurns } from './lines'
import { ScreenPreview, useScreenLivePreview } from './live-preview'
import { decidePreviewStart, type PreviewStartDeps } from './start-decision'

/**
 * A real stream with one silent audio track, which is all that the decision looks at.
 */
function sound(): MediaStream {
  const context = new AudioContext()
  onTestFinished(() => context.close())
  return context.createMediaStreamDestination().stream
}

/**
 * Answers that let a preview start; a test overrides the one it is about. Empty settings count as
 * "on".
 */
const READY: PreviewStartDeps = {
  readSettings: async () => ({}),
  resolveModel: async () => 'whisper-small',
  engineBusy: () => false,
}

// Each row spoils one answer. The two rejected settings differ in their error: NO_HANDLER means
// that nobody serves the call, while any other error counts as 'not-ready'.
test.each<{ deps: Partial<PreviewStartDeps>; reason: string }>([
  { deps: { readSettings: () => Promise.reject(new AppError(NO_HANDLER, '')) }, reason: 'no-bridge' },
  { deps: { readSettings: async () => ({ local_live_preview: 'off' }) }, reason: 'setting-off' },
  { deps: { resolveModel: async () => null }, reason: 'not-ready' },
  { deps: { readSettings: () => Promise.reject(new Error('locked')) }, reason: 'not-ready' },
  { deps: { engineBusy: () => true }, reason: 'engine-busy' },
])('no preview: $reason', async ({ deps, reason }) => {
  expect(await decidePreviewStart(sound(), { ...READY, ...deps })).toEqual({ ok: false, reason })
})

test('a recording without sound has no preview', async () => {
  expect(await decidePreviewStart(new MediaStream(), READY)).toEqual({ ok: false, reason: 'no-audio' })
})

describe('one preview', () => {
  const segments = [{ start: 1.5, end: 3, text: ' Hello ', turnOrder: 4, isFormatted: true }]
  // The same words as they come out of stop(): the text is trimmed, turnOrder and isFormatted are
  // gone, and durationSec is now durationSeconds.
  const HEARD = { segments: [{ start: 1.5, end: 3, text: 'Hello' }], durationSeconds: 9, language: 'en' }

  /** Its engine is a stand-in. The recording begins at once. */
  async function start(deps = READY) {
    const manager = {
      status: 'idle',
      getState: () => ({ status: manager.status }),
      setOnStateChange: vi.fn(),
      startPreview: vi.fn(async () => publish({ status: 'recording', segments })),
      pause: vi.fn(),
      resume: vi.fn(),
      stop: vi.fn(async () => {
        // A state change in the middle of stopping, which must not cost the words or leave the
        // preview live.
        publish({ status: 'complete' })
        return { segments, durationSec: 9, language: 'en' } as LocalStopResult
      }),
    }
    // Fills the changes up to a whole capture state and hands it to the listener that the
    // ScreenPreview constructor registered.
    function publish(changes: object) {
      const state = { ...createCaptureState<Seconds>(), ...changes }
      manager.status = state.status
      manager.setOnStateChange.mock.lastCall?.[0](state)
    }
    // Set before the start, because the preview compares later changes with this state and would
    // pause at once in the phase 'paused'.
    useScreenRecordingStore.setState({ globalRecordingMode: 'screen', phase: 'recording' })
    // The store outlives a test, so the next one would otherwise begin in the middle of a
    // recording.
    onTestFinished(() => useScreenRecordingStore.setState(useScreenRecordingStore.getInitialState()))
    const preview = new ScreenPreview(manager as never, () => deps)
    await preview.start({ stream: sound(), language: 'en' })
    return { manager, preview, publish }
  }

  test('it follows the recording, and gives what it heard', async () => {
    const { manager, preview } = await start()
    expect(useScreenLivePreview.getState()).toMatchObject({ status: 'live', segments })
    useScreenRecordingStore.setState({ phase: 'paused' })
    useScreenRecordingStore.setState({ phase: 'recording' })
    expect([manager.pause, manager.resume].map(({ mock }) => mock.calls.length)).toEqual([1, 1])

    // Leaving the mode 'screen' already stops the preview. The stop() below joins that one, hence
    // a single manager.stop.
    useScreenRecordingStore.setState({ globalRecordingMode: 'none' })
    expect(await preview.stop()).toEqual(HEARD)
    expect(manager.stop).toHaveBeenCalledTimes(1)
    expect(useScreenLivePreview.getState()).toMatchObject({ status: 'off', segments: [] })
  })

  test('a recording without a preview does not get the words of the one before', async () => {
    // A copy, since it is changed below. The preview gets this same object for each start, so the
    // second one sees the busy engine.
    const deps = { ...READY }
    const { preview } = await start(deps)
    await preview.stop()
    deps.engineBusy = () => true
    await preview.start({ stream: sound(), language: 'en' })
    // The fake manager would still hand out its segments, so null shows that it was not asked.
    expect(await preview.stop()).toBeNull()
  })

  test('an engine that gives up takes neither the recording nor the words with it', async () => {
    const { preview, publish } = await start()
    // The error makes the preview stop by itself; the stop() below receives the words already
    // collected.
    publish({ status: 'error', error: 'out of memory' })
    expect(await preview.stop()).toEqual(HEARD)
    expect(useScreenLivePreview.getState().status).toBe('unavailable')
    expect(useScreenRecordingStore.getState().globalRecordingMode).toBe('screen')
  })
})

test('the editor gets the words of its own recording, as long as it, and in time or not at all', async () => {
  const words: LiveTranscriptFallback = {
    segments: [{ start: 1, end: 50, text: 'Hello' }],
    durationSeconds: 48,
    language: null,
  }
  rememberScreenLiveTranscript('s1', Promise.resolve(words))
  // This promise never settles, so only the time limit can end the wait for it.
  rememberScreenLiveTranscript('slow', new Promise(() => {}))
  const lengthOf = async (recordingDurationSec?: number) =>
    (await screenLiveTranscriptFor('s1', { recordingDurationSec }))?.durationSeconds

  // The last word ends at 50. A file of 61 s gives 61, one of 20 s gives 50 because the words
  // reach further, and without a length the transcript keeps its own 48.
  expect([await lengthOf(61), await lengthOf(20), await lengthOf()]).toEqual([61, 50, 48])
  expect(await screenLiveTranscriptFor('slow', { waitMs: 10 })).toBeNull()
  forgetScreenLiveTranscript('s1')
  expect(await screenLiveTranscriptFor('s1')).toBeNull()
})

test('lines and names are those of a meeting', () => {
  const line = { start: 1.5, end: 3, text: 'Hi', isFormatted: true, turnOrder: 4, turnId: 't', lineId: 'l' }
  const turn = { text: 'Hi', startMs: 1500, endMs: 3000, isFinal: true, turnOrder: 4, turnId: 't', lineId: 'l' }
  // toStrictEqual also tells a missing key from an undefined one: without a speaker, the turn must
  // have no such key.
  expect(previewTurns([line, { ...line, speaker: 'B' }])).toStrictEqual([turn, { ...turn, speaker: 'B' }])

  const live = { liveSpeakerNames: { A: 'Aiko', B: 'Ben' }, liveYouLabel: 'C' }
  // A keeps the name from the voice, B takes the typed name over Ben, and C is the person's own
  // label.
  expect(previewSpeakerNames(live, { B: 'Beatrice' }, 'You')).toEqual({ A: 'Aiko', B: 'Beatrice', C: 'You' })
  // A typed name for a label that the preview does not know is left out.
  expect(previewSpeakerNames({ liveYouLabel: null }, { B: 'Beatrice' }, 'You')).toEqual({})
})
