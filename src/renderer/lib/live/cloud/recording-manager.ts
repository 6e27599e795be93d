import type { CaptureGraph, CaptureOptions, SourceSwitch } from '@renderer/lib/audio/capture-graph'
import { findChosenMicrophone } from '@renderer/lib/audio/devices/choice'
import { takeCaptureGraph } from '@renderer/lib/audio/graph/open-ahead'
import { captureFriendlyErrorEvent } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { unregisterCurrentSession } from '@renderer/lib/recovery/current-sessions'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { loadDesktopSettings } from '@renderer/lib/settings'
import type { IncrementalUploader } from '@renderer/lib/upload/incremental-uploader'
import type { FinalizeResult } from '@shared/cloud/finalize'
import type { StreamingSessionReply } from '@shared/cloud/live'
import { AppError, errorMessage } from '@shared/errors'
import type { Milliseconds } from '@shared/time/durations'
import { feedLiveCaptions } from '../caption-feed'
import { type CaptureState, deviceStartPhase } from '../capture-state'
import { NO_LEVELS } from '../levels'
import type { LiveRecorder } from '../live-recorder'
import { onSystemFellBack } from '../source-watch'
import { type StateListener, StatePublisher } from '../state-publisher'
import type { LiveStreamOptions } from './live-stream'
import { CloudRecording } from './recording'
import { createStreamingSession, type StreamingSessionOptions } from './relay/requests'
import { saveToCloud } from './save'
import { StartLatch } from './start-latch'
import type { TranslationOutcome } from './translation/caption-translation'
import type { TranslationDisplay } from './translation/captions'
import { useCloudTranslationStore } from './translation/store'
import { cloudRecordingWords } from './words'

export interface CloudStartOptions extends StreamingSessionOptions, LiveStreamOptions {
  /** By default the microphone that the person chose. */
  micDeviceId?: string
  /** Saves the recording after a pause that nobody came back to. By default `stop` does; a meeting brings its own. */
  onAutoFinalize?(): void
}

interface StopResult {
  blob: Blob | null
  ids: FinalizeResult | null
}

interface Ending extends StopResult {
  state: Pick<CaptureState, 'status' | 'error'>
}

const NOTHING: StopResult = { blob: null, ids: null }

/** Runs the page's one recording that the cloud transcribes while it is spoken. */
export class RecordingManager implements LiveRecorder<Milliseconds> {
  readonly #publisher = new StatePublisher<Milliseconds>((state) => this.#feedCaptions(state))
  readonly #latch = new StartLatch()
  #recording: CloudRecording | null = null
  /** The one stop that has claimed the recording. */
  #stopping: Promise<StopResult> | null = null
  #handedOver: { sessionId: string; uploader: IncrementalUploader | undefined } | null = null
  #translationDisplay: TranslationDisplay = 'under'

  constructor(private readonly openGraph: (options: CaptureOptions) => Promise<CaptureGraph> = takeCaptureGraph) {}

  getState(): CaptureState<Milliseconds> {
    return this.#publisher.state
  }

  setOnStateChange(listener: StateListener<Milliseconds> | null): void {
    this.#publisher.setListener(listener)
  }

  getSessionId(): string | null {
    return this.#recording?.sessionId ?? null
  }

  getCaptureGraph(): CaptureGraph | null {
    return this.#recording?.graph ?? null
  }

  getSavedRecordingStream(): MediaStream | null {
    return this.#recording?.graph.savedStream ?? null
  }

  /** The recording ended in an error, and its sound waits for `stop` or `stopAndGetBlob`. */
  hasUnclaimedCapture(): boolean {
    return this.getState().status === 'error' && this.#recording !== null && !this.#stopping
  }

  /** Resolves when it records. A failed start has released everything, and its error's message can be shown. */
  async start(audioSource: CaptureOptions['source'] = 'microphone', options: CloudStartOptions = {}): Promise<void> {
    if (this.#latch.startInFlight) return console.warn('[Recording] Cannot start: a start is already in progress')
    if (this.#stopping || (this.#recording && !this.hasUnclaimedCapture())) {
      throw new AppError('RECORDER_BUSY', getT(cloudRecordingWords).t('liveRecorderBusy'))
    }
    const outcome = await this.#latch.run(() => this.#start(audioSource, options))
    if (outcome === 'unowned') await this.#captureUnowned()
  }

  pause(): void {
    this.#recording?.pause('user')
  }

  /** A pause that nobody answers for ends in the recording being saved. This puts that off. */
  async keepPaused(): Promise<void> {
    await this.#recording?.keepPaused()
  }

  resume(): void {
    this.#recording?.resume()
  }

  /** Ends the stream of a paused recording, which stays paused. `resume` opens a new one. */
  sendTerminate(reason = 'timeout'): void {
    this.#recording?.sendTerminate(reason)
  }

  /** Stops and saves. After a failure the state has its message, and recovery offers the sound. */
  async stop(): Promise<FinalizeResult | null> {
    return (await this.#claim((recording) => this.#save(recording))).ids
  }

  /** Stops and hands the sound to the caller, who saves it. Until then the session stays hidden from recovery. */
  async stopAndGetBlob(): Promise<Blob | null> {
    return (await this.#claim((recording) => this.#handOver(recording))).blob
  }

  /** Stops without sending or keeping anything more. `forgetDiscardedSession` deletes what is on this computer. */
  async discard(): Promise<void> {
    await this.#claim(async (recording) => {
      await recording.discard()
      unregisterCurrentSession(recording.sessionId)
      return { ...NOTHING, state: { status: 'idle' } }
    })
  }

  /** The upload that ran beside the recording which `stopAndGetBlob` handed over last. */
  getIncrementalUploader(sessionId: string): IncrementalUploader | undefined {
    return this.#handedOver?.sessionId === sessionId ? this.#handedOver.uploader : undefined
  }

  async tryResumeAudioCapture(): Promise<boolean> {
    return (await this.#recording?.capture?.banner.tryResumeAudioCapture()) ?? false
  }

  async switchMicDevice(deviceId?: string): Promise<SourceSwitch> {
    return (await this.#recording?.graph.switchMicDevice(deviceId)) ?? { ok: false, reason: 'not recording' }
  }

  async setCloudTranslation(on: boolean, target?: string): Promise<TranslationOutcome> {
    if (!this.#recording) return { ok: false, notice: 'not_available' }
    if (!['recording', 'paused'].includes(this.getState().status)) return { ok: false, notice: 'failed' }
    return this.#recording.stream.translation.set(on, target)
  }

  setCloudTranslationDisplay(display: TranslationDisplay): void {
    this.#translationDisplay = display
    this.#feedCaptions(this.getState())
  }

  async #start(source: CaptureOptions['source'], options: CloudStartOptions): Promise<void> {
    if (this.#recording) await this.#backUpUnclaimed(this.#recording)
    this.#publisher.reset({ status: 'connecting', startPhase: deviceStartPhase(source) })
    let graph: CaptureGraph | undefined
    // The check of the microphone takes a second, in which the service can answer.
    const creatingSession = createStreamingSession(options)
    creatingSession.catch(() => {})
    try {
      graph = await this.#openDevices(source, options)
      this.#publisher.update({ startPhase: 'connecting' })
      this.#recording = this.#createRecording(graph, await creatingSession, options)
      await this.#recording.start()
    } catch (error) {
      this.#recording?.close()
      unregisterCurrentSession(this.getSessionId() ?? '')
      await graph?.close()
      this.#cleanUp({ status: 'error', error: errorMessage(error) })
      throw error
    }
  }

  async #openDevices(source: CaptureOptions['source'], options: CloudStartOptions): Promise<CaptureGraph> {
    void loadDesktopSettings()
    const micDeviceId = options.micDeviceId ?? (await findChosenMicrophone())
    const graph = await this.openGraph({ source, micDeviceId, checkMicrophone: true })
    onSystemFellBack(graph, () => {
      console.warn('[Recording] System audio unavailable, proceeding with microphone only')
      recordingBreadcrumb('system_audio_unavailable_at_start', { audioSource: source }, 'warning')
    })
    return graph
  }

  #createRecording(graph: CaptureGraph, session: StreamingSessionReply, options: CloudStartOptions): CloudRecording {
    const recording = new CloudRecording({
      session,
      graph,
      publisher: this.#publisher,
      streamOptions: options,
      onAutoFinalize: options.onAutoFinalize ?? (() => this.stop()),
      onQuit: () => this.stopAndGetBlob(),
      onTranslationChange: (translation) => {
        useCloudTranslationStore.setState({ translation })
        this.#feedCaptions(this.getState())
      },
    })
    useCloudTranslationStore.setState({ translation: recording.stream.translation.state })
    return recording
  }

  /** A recording that ended in an error and that nobody saved goes to recovery before the next one replaces it. */
  async #backUpUnclaimed(unclaimed: CloudRecording): Promise<void> {
    this.#recording = null
    await unclaimed.finish()
    unregisterCurrentSession(unclaimed.sessionId)
  }

  /** Nobody owns a recording whose start ended after its Stop had given up waiting. */
  async #captureUnowned(): Promise<void> {
    const sessionId = this.getSessionId() ?? '(unknown)'
    recordingBreadcrumb('start_finished_after_stop_gave_up', { sessionId }, 'warning')
    await this.stopAndGetBlob()
    unregisterCurrentSession(sessionId)
  }

  /** The first caller decides how the recording ends. All others share its result. */
  async #claim(end: (recording: CloudRecording) => Promise<Ending>): Promise<StopResult> {
    if (!this.#recording && !this.#latch.startInFlight) return NOTHING
    const run = async () => {
      const recording = (await this.#latch.waitForStart()) ? this.#recording : null
      const result = recording && (await end(recording).catch((error: unknown) => this.#failStop(recording, error)))
      // Before the last state, so that its listener may start again.
      this.#stopping = null
      if (result) this.#cleanUp(result.state)
      return result ?? NOTHING
    }
    this.#stopping ??= run()
    return this.#stopping
  }

  async #save(recording: CloudRecording): Promise<Ending> {
    const finishing = recording.finish()
    this.#publisher.update({ status: 'processing', error: undefined, ...NO_LEVELS })
    const { blob, ...finished } = await finishing
    if (!blob) {
      unregisterCurrentSession(recording.sessionId)
      return { ...NOTHING, state: { status: 'error', error: getT(cloudRecordingWords).t('liveNothingRecorded') } }
    }
    recording.capture?.audio.uploader.abort('the recording is uploaded in one go')
    return { blob, ids: await saveToCloud({ ...finished, blob }), state: { status: 'complete' } }
  }

  async #handOver(recording: CloudRecording): Promise<Ending> {
    const { sessionId, blob } = await recording.finish()
    this.#handedOver = { sessionId, uploader: recording.capture?.audio.uploader }
    return { blob, ids: null, state: { status: 'complete' } }
  }

  #failStop({ sessionId }: CloudRecording, error: unknown): Ending {
    unregisterCurrentSession(sessionId)
    const message = captureFriendlyErrorEvent(error, 'upload', 'recording.stop', { sessionId })
    return { ...NOTHING, state: { status: 'error', error: message } }
  }

  /** The transcript and the length stay for the screen that shows the end. */
  #cleanUp(outcome: Ending['state']): void {
    const { segments, transcript, duration } = this.getState()
    this.#recording = null
    useCloudTranslationStore.setState({ translation: null })
    this.#publisher.reset({ ...(outcome.status !== 'idle' && { segments, transcript, duration }), ...outcome })
  }

  #feedCaptions(state: CaptureState<Milliseconds>): void {
    const segments = this.#recording?.stream.translation.apply(state.segments, this.#translationDisplay)
    feedLiveCaptions('cloud', { ...state, segments: segments ?? state.segments })
  }
}

export const recordingManager = new RecordingManager()
