import type { CaptureGraph, CaptureOptions } from '@renderer/lib/audio/capture-graph'
import { findChosenMicrophone } from '@renderer/lib/audio/devices/choice'
import { openPreviewGraph } from '@renderer/lib/audio/graph/open'
import { takeCaptureGraph } from '@renderer/lib/audio/graph/open-ahead'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import { feedLiveCaptions } from '../caption-feed'
import { type CaptureState, type CaptureStatus, deviceStartPhase, type StartPhase } from '../capture-state'
import { NO_LEVELS } from '../levels'
import type { LiveRecorder } from '../live-recorder'
import { onSystemFellBack } from '../source-watch'
import { type StateListener, StatePublisher } from '../state-publisher'
import { OfflineRecorderBusyError } from './busy-error'
import type { EngineOptions } from './engine-session'
import { LOG_TAG } from './log-tag'
import { DeviceRecording, type LocalStopResult, type RecordingOptions } from './recording'
import { joinContinuations } from './utterance'

interface LocalStartOptions extends EngineOptions {
  audioSource?: CaptureOptions['source']
}

const BUSY_STATUSES: CaptureStatus[] = ['connecting', 'recording', 'paused', 'processing']

let managerCount = 0
/** The engine runs one session, and gives it to this page's latest start: a preview must leave this one its own. */
let lastRecorder: OfflineRecordingManager | undefined

/** Records and transcribes on this computer. It publishes the same state as the cloud's manager, in seconds. */
export class OfflineRecordingManager implements LiveRecorder<Seconds> {
  readonly #captionSource = `local-${++managerCount}`
  readonly #publisher = new StatePublisher<Seconds>((state) =>
    feedLiveCaptions(this.#captionSource, { ...state, segments: joinContinuations(state.segments) }),
  )
  /** Stays after a failure of the engine, until `stop` claims its sound or the next recording starts. */
  #recording: DeviceRecording | null = null
  #stopPromise: Promise<LocalStopResult | null> | null = null

  constructor(private readonly graphs = { openCaptureGraph: takeCaptureGraph, openPreviewGraph }) {}

  getState(): CaptureState<Seconds> {
    return this.#publisher.state
  }

  setOnStateChange(listener: StateListener<Seconds> | null): void {
    this.#publisher.setListener(listener)
  }

  getSessionId(): string | null {
    return this.#recording?.sessionId ?? null
  }

  getCaptureGraph(): CaptureGraph | null {
    return this.#running?.graph ?? null
  }

  getSavedRecordingStream(): MediaStream | null {
    return this.getCaptureGraph()?.savedStream ?? null
  }

  /** The engine has failed, and `stop` still returns what was recorded. */
  hasUnclaimedCapture(): boolean {
    return this.getState().status === 'error' && this.#recording !== null
  }

  /**
   * Resolves when the engine runs; what is said while it loads is kept. Rejects with `OfflineRecorderBusyError`, with
   * the code of a device or of the engine, or with `START_STOPPED`.
   */
  start({ audioSource = 'microphone', ...engine }: LocalStartOptions): Promise<void> {
    const openGraph = (signal: AbortSignal) => this.#openDevices({ source: audioSource, signal })
    return this.#start({ ...engine, previewOnly: false, openGraph }, deviceStartPhase(audioSource))
  }

  /** Transcribes a stream that the caller owns and keeps. Nothing of its sound is stored. */
  startPreview(stream: MediaStream, engine: EngineOptions): Promise<void> {
    return this.#start({ ...engine, previewOnly: true, openGraph: () => this.graphs.openPreviewGraph(stream) }, 'model')
  }

  pause(): void {
    if (!this.#running || this.getState().status !== 'recording') return
    this.#running.setPaused(true)
    this.#publisher.update({ status: 'paused', ...NO_LEVELS })
  }

  resume(): void {
    if (!this.#running || this.getState().status !== 'paused') return
    this.#running.setPaused(false)
    this.#publisher.update({ status: 'recording', idleAutoPaused: false, idleCause: undefined })
  }

  async tryResumeAudioCapture(): Promise<boolean> {
    return (await this.#running?.tryResumeAudioCapture()) ?? false
  }

  /** Saves nothing: see `stopLocalLive`. Every caller gets the one result, which is null when nothing was recorded. */
  stop(): Promise<LocalStopResult | null> {
    if (this.#stopPromise) return this.#stopPromise
    if (!this.#recording) return Promise.resolve(null)
    // The latch is set before the status, whose listener may call `stop` again.
    const stopping = this.#stopInner(this.#recording)
    this.#stopPromise = stopping
    this.#publisher.update({ status: 'processing', startPhase: undefined, ...NO_LEVELS })
    return stopping
  }

  get #running(): DeviceRecording | null {
    return this.#recording?.isEnding ? null : this.#recording
  }

  async #start(options: RecordingOptions, startPhase: StartPhase): Promise<void> {
    for (const manager of [this, lastRecorder ?? this]) {
      const { status } = manager.getState()
      if (BUSY_STATUSES.includes(status)) throw new OfflineRecorderBusyError(status)
    }
    if (!options.previewOnly) lastRecorder = this

    const recording: DeviceRecording = new DeviceRecording(options, this.#publisher, {
      onLengthLimit: () => {
        this.pause()
        this.#publisher.update({ idleAutoPaused: true, idleCause: 'length' })
      },
      onBrokeOff: (error) => void this.#endWithError(recording, error),
      // The failure is published in the state.
      onQuit: () => void this.stop().catch(() => {}),
    })
    this.#recording = recording
    this.#stopPromise = null
    this.#publisher.reset({ status: 'connecting', startPhase })

    try {
      await recording.start()
    } catch (error) {
      if (!recording.isEnding) {
        this.#recording = null
        this.#publishError(error)
      }
      throw error
    }
    if (!recording.isEnding) this.#publisher.update({ status: 'recording', startPhase: undefined })
  }

  async #openDevices(options: CaptureOptions): Promise<CaptureGraph> {
    const micDeviceId = await findChosenMicrophone()
    const graph = await this.graphs.openCaptureGraph({ ...options, micDeviceId })
    onSystemFellBack(graph, () => {
      console.warn(`${LOG_TAG} System audio unavailable, proceeding with microphone only`)
      const details = { audioSource: options.source, micPresent: graph.tracks.microphone !== null }
      recordingBreadcrumb('offline_system_audio_unavailable_at_start', details, 'warning')
    })
    return graph
  }

  async #stopInner(recording: DeviceRecording): Promise<LocalStopResult | null> {
    try {
      const result = await recording.end().finally(() => {
        this.#recording = null
      })
      this.#publisher.update({ status: result ? 'complete' : 'idle' })
      return result
    } catch (error) {
      this.#stopPromise = null
      this.#publishError(error)
      throw error
    }
  }

  /** The error is published last, so that a new start never meets the files of this recording still open. */
  async #endWithError(recording: DeviceRecording, error: Error): Promise<void> {
    const result = await recording.end(error).catch(() => null)
    if (this.#stopPromise || this.#recording !== recording) return
    if (!result) this.#recording = null
    this.#publishError(error)
  }

  #publishError(error: unknown): void {
    this.#publisher.update({ status: 'error', error: errorMessage(error), startPhase: undefined, ...NO_LEVELS })
  }
}

/** For Live recordings and meetings. A preview has a manager of its own. */
export const offlineRecordingManager = new OfflineRecordingManager()
