/** What is said in a screen recording, written while it runs on this computer. It never holds the recording up. */
import type { CaptureState } from '@renderer/lib/live/capture-state'
import { OfflineRecordingManager } from '@renderer/lib/live/device/manager'
import { type GlobalRecordingMode, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'
import { type LiveTranscriptFallback, sanitizeLiveTranscriptFallback } from '@shared/recordings/live-fallback'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { create } from 'zustand'
import { decidePreviewStart, type PreviewRefusal, previewStartDeps } from './start-decision'

/**
 * The part of the state that is emptied as a whole, by spreading IDLE, whenever a run ends or
 * fails.
 */
interface PreviewLines {
  segments: CaptureState<Seconds>['segments']
  partialTranscript: string
  partialTailTurnId: string | undefined
  partialTailTurnOrder: number | undefined
  partialLineId: string | undefined
  partialStartMs: Milliseconds | undefined
  partialSpeaker: string | undefined
  liveSpeakerNames: Record<string, string> | undefined
  liveYouLabel: string | null
  liveYouLabels: string[] | undefined
}

interface ScreenLivePreview extends PreviewLines {
  /** `unavailable` stays after the recording, so that the person can read why there were no words. */
  status: 'off' | 'starting' | 'live' | 'unavailable'
}

const IDLE: PreviewLines = {
  segments: [],
  partialTranscript: '',
  partialTailTurnId: undefined,
  partialTailTurnOrder: undefined,
  partialLineId: undefined,
  partialStartMs: undefined,
  partialSpeaker: undefined,
  liveSpeakerNames: undefined,
  liveYouLabel: null,
  liveYouLabels: undefined,
}

export const useScreenLivePreview = create<ScreenLivePreview>(() => ({ status: 'off', ...IDLE }))

/** Here the person expects words. Otherwise there is nothing to explain. */
const UNEXPECTED_REFUSALS: PreviewRefusal[] = ['not-ready', 'engine-busy']

interface LivePreviewRequest {
  /** What the recorder records. It stays the recorder's. */
  stream: MediaStream | null
  /** As the speech engine takes it. */
  language: string
}

/**
 * A run counts as ended as soon as `stopped` is set, which is when Stop is asked for and not when
 * it is done. Both start() and the steps of #start rely on that.
 */
interface Run {
  started: Promise<void>
  /** Without it, the manager still has the words of the recording before. */
  hasListened?: boolean
  stopped?: Promise<LiveTranscriptFallback | null>
}

/** One run at a time. */
export class ScreenPreview {
  /** The last one stays, so that Stop also gets the words of an engine that gave up before. */
  #run: Run | null = null
  /**
   * Does nothing until #start has subscribed to the recording store, so #stop can call it without
   * a check.
   */
  #unwatch = () => {}

  constructor(
    private readonly manager: OfflineRecordingManager = new OfflineRecordingManager(),
    private readonly depsFor = previewStartDeps,
  ) {
    manager.setOnStateChange((state) => this.onManagerState(state))
  }

  /** Never rejects. */
  start(request: LivePreviewRequest): Promise<void> {
    const before = this.#run
    // A second start during a run joins it, and its own request is ignored.
    if (before && !before.stopped) return before.started
    // #start needs the run object before its promise exists, so a resolved one holds the place
    // until the assignment below, in the same turn.
    const run: Run = { started: Promise.resolve() }
    this.#run = run
    run.started = this.#start(run, request, before)
    return run.started
  }

  /** Resolves with what was heard, or with null. Never rejects. */
  stop(): Promise<LiveTranscriptFallback | null> {
    const run = this.#run
    if (!run) return Promise.resolve(null)
    // Stop can come from the recorder, from the recording store and from an engine error. They
    // share one promise, so the manager is stopped once and each caller gets the same words.
    run.stopped ??= this.#stop(run)
    return run.stopped
  }

  async #start(run: Run, { stream, language }: LivePreviewRequest, before: Run | null): Promise<void> {
    // The run before must be wound up first. It uses the same manager, and its #stop calls
    // #unwatch, which would otherwise cut off the subscription made on the next line.
    await before?.stopped
    this.#unwatch = useScreenRecordingStore.subscribe((recording, before) => this.#followRecording(recording, before))
    const decision = await decidePreviewStart(stream, this.depsFor(language))
    // Stop was asked for during the decision. The engine is left alone, hasListened stays unset,
    // and #stop, which waits for this method, gives null.
    if (run.stopped) return
    // A null stream has already been refused as 'no-audio'; naming it here lets the compiler know
    // that it is there below.
    if (!decision.ok || !stream) {
      const isUnexpected = !decision.ok && UNEXPECTED_REFUSALS.includes(decision.reason)
      useScreenLivePreview.setState({ ...IDLE, status: isUnexpected ? 'unavailable' : 'off' })
      return
    }
    try {
      await this.manager.startPreview(stream, { sttModelId: decision.sttModelId, language })
      run.hasListened = true
      // The recording may have been paused while the engine was starting. #followRecording reacts
      // to changes alone, so the present phase is applied once here.
      if (useScreenRecordingStore.getState().phase === 'paused') this.manager.pause()
    } catch (error) {
      console.warn('[ScreenPreview] did not start:', error)
      useScreenLivePreview.setState({ ...IDLE, status: 'unavailable' })
    }
  }

  async #stop(run: Run): Promise<LiveTranscriptFallback | null> {
    // Stopping in the middle of a start would find hasListened unset and lose the words.
    await run.started
    this.#unwatch()
    try {
      const result = run.hasListened ? await this.manager.stop() : null
      if (!result) return null
      const { segments, durationSec, language } = result
      return sanitizeLiveTranscriptFallback({ segments, durationSeconds: durationSec, language })
    } catch (error) {
      recordingBreadcrumb('screen_live_preview_stop_failed', { error: errorMessage(error) }, 'warning')
      return null
    } finally {
      // Read before the reset: 'unavailable' outlasts the run, while any other status turns to
      // 'off'.
      const wasUnavailable = useScreenLivePreview.getState().status === 'unavailable'
      useScreenLivePreview.setState({ ...IDLE, status: wasUnavailable ? 'unavailable' : 'off' })
    }
  }

  /**
   * Statuses without a branch leave the store as it is. The 'complete' that the manager reports
   * while it stops is one of them, and the reset in #stop follows.
   */
  onManagerState(state: CaptureState<Seconds>): void {
    if (state.status === 'error') {
      useScreenLivePreview.setState({ ...IDLE, status: 'unavailable' })
      recordingBreadcrumb('screen_live_preview_engine_error', { error: state.error ?? null }, 'warning')
      // Collects what was heard up to the error. A later stop() gets this same promise, and the
      // recording itself is not touched.
      void this.stop()
    } else if (state.status === 'connecting' || state.status === 'recording' || state.status === 'paused') {
      useScreenLivePreview.setState({
        status: state.status === 'connecting' ? 'starting' : 'live',
        segments: state.segments,
        partialTranscript: state.partialTranscript,
        partialTailTurnId: state.partialTailTurnId,
        partialTailTurnOrder: state.partialTailTurnOrder,
        partialLineId: state.partialLineId,
        partialStartMs: state.partialStartMs,
        partialSpeaker: state.partialSpeaker,
        liveSpeakerNames: state.liveSpeakerNames,
        liveYouLabel: state.liveYouLabel ?? null,
        liveYouLabels: state.liveYouLabels,
      })
    }
  }

  /**
   * Called on every change of the recording store, also on those that concern neither mode nor
   * phase.
   */
  #followRecording(recording: Followed, before: Followed): void {
    if (recording.globalRecordingMode !== 'screen') {
      if (before.globalRecordingMode === 'screen') void this.stop()
      return
    }
    // After Stop was asked for, a late pause or resume must not reach a manager that is finishing
    // or already serves the next run.
    if (this.#run?.stopped || recording.phase === before.phase) return
    if (recording.phase === 'paused') this.manager.pause()
    if (recording.phase === 'recording') this.manager.resume()
  }
}

interface Followed {
  globalRecordingMode: GlobalRecordingMode
  phase: string
}

/**
 * Shared by the two functions below, so that a stop finds the run that a start began.
 */
const screenPreview = new ScreenPreview()

export function startScreenLivePreview(request: LivePreviewRequest): Promise<void> {
  return screenPreview.start(request)
}

export function stopScreenLivePreview(): Promise<LiveTranscriptFallback | null> {
  return screenPreview.stop()
}
