/*
 * Runs one screen recording at a time: it opens the display and the sound together, gets a session
 * from the main process, and feeds that session a video file and a separate audio file in slices.
 * `start` builds a `Run` step by step, and all that it opens puts its own closing into one shared
 * list. A failed start and a finished recording both empty that list, so cleanup has a single
 * path. `stop`, a quit, a recorder error and a picture that ends all lead to the same ending,
 * which runs once per recording. The session id and the picture outlive the run, until the next
 * start or a failed one clears them.
 */
import { reportIfCapturePermissionsMissing } from '@renderer/lib/audio/permissions'
import { stopTracks } from '@renderer/lib/audio/release'
import { desktop, launchValues, logFailure } from '@renderer/lib/desktop'
import { sentenceIn } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { finishBeforeQuit } from '@renderer/lib/live/main-state'
import { captureRecordingAudioError, recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { SECOND, type Seconds } from '@shared/time/durations'
import { openDisplay, type PicturePlan, planPicture } from '../picture/open'
import { ScreenPicture } from '../picture/screen-picture'
import { evaluateAudioAcquisition, openScreenSound, type ScreenSound } from '../sound/open'
import { watchScreenSound } from '../sound/watch'
import { screenWords } from '../words'
import { drainChunks } from './drain'
import { PausableClock } from './pausable-clock'
import { SlicedFile } from './slices'
import type {
  ChangeSample,
  RecorderScreenshot,
  RecordingOptions,
  ScreenRecorder,
  ScreenRecorderCallbacks,
  ScreenRecorderState,
} from './types'

const AUDIO_TYPE = 'audio/webm;codecs=opus'
const LEVEL_INTERVAL_MS = 100

/** What one recording holds while it runs. */
interface Run {
  sessionId: string
  sound: ScreenSound | null
  video: SlicedFile
  audio: SlicedFile
  clock: PausableClock
}

/** A recorder can record again once it is idle. */
export function createScreenRecorder(platform = launchValues.platform): ScreenRecorder {
  return new PageScreenRecorder(platform)
}

class PageScreenRecorder implements ScreenRecorder {
  #callbacks: ScreenRecorderCallbacks = {}
  #state: ScreenRecorderState = 'idle'
  /**
   * Set only while `start` is under way. Aborting it is how `stop` reaches a recording that has no
   * run yet.
   */
  #starting: AbortController | null = null
  #run: Run | null = null
  /**
   * The one ending of the current run. While it is set, pausing and a second ending are refused.
   */
  #stopped: Promise<void> | null = null
  /**
   * Closings in the order in which things were opened; `#release` runs them in that same order.
   */
  #releases: Unsubscribe[] = []
  /** These two stay after the end, so that the recording can be finished. */
  #sessionId: string | null = null
  #picture: ScreenPicture | null = null

  constructor(private readonly platform: typeof launchValues.platform) {}

  async start(options: RecordingOptions): Promise<void> {
    // Both are checked because `#run` stays null until everything is open.
    if (this.#starting || this.#run) throw new Error('This recorder is recording already')
    const starting = new AbortController()
    this.#starting = starting
    this.#sessionId = this.#picture = this.#stopped = null
    try {
      this.#run = await this.#open(options, starting)
    } catch (error) {
      // The display or the sound may still be opening when the other one fails. The abort makes
      // `#own` close the late one as soon as it arrives.
      starting.abort(error)
      this.#release()
      // The id is set only once a session was accepted, so there may be nothing to discard here.
      if (this.#sessionId) discard(this.#sessionId)
      this.#sessionId = this.#picture = null
      throw error
    } finally {
      this.#starting = null
    }
    // Reached only on success: a start that fails leaves the state at `idle` and tells no
    // listener.
    this.#setState('recording')
  }

  /** A recording that is still starting is given up: `start` rejects. */
  async stop(): Promise<void> {
    this.#starting?.abort()
    // Calls that overlap share one promise, so a second `stop` waits for the first ending instead
    // of beginning another.
    if (this.#run) this.#stopped ??= this.#end(this.#run)
    await this.#stopped
  }

  pause(): void {
    if (this.#state !== 'recording') return
    this.#setPaused(true)
  }

  resume(): void {
    if (this.#state !== 'paused') return
    this.#setPaused(false)
  }

  getState(): ScreenRecorderState {
    return this.#state
  }

  /**
   * Zero without a run, so also after the end.
   */
  getElapsedSeconds(): Seconds {
    return (this.#run?.clock.elapsedMs ?? 0) / SECOND
  }

  getAudioLevel(): number {
    return this.#run?.sound?.graph?.readLevel('mix') ?? 0
  }

  setCallbacks(callbacks: ScreenRecorderCallbacks): void {
    this.#callbacks = callbacks
  }

  getSessionId(): string | null {
    return this.#sessionId
  }

  getAudioStream(): MediaStream | null {
    return this.#run?.sound?.stream ?? null
  }

  /**
   * Answers from the kept picture, so it still holds after the recording has ended; false before
   * the first one.
   */
  isNativeVideo(): boolean {
    return this.#picture?.delivery === 'native'
  }

  isCanvasVideoMux(): boolean {
    return this.#picture?.delivery === 'joined'
  }

  get negotiatedMimeType(): string {
    return this.#picture?.mimeType ?? ''
  }

  /**
   * Null has two meanings: nothing is being recorded, or the still failed. Only the second calls
   * `onError`.
   */
  async captureScreenshot({ onError }: { onError?(reason: string): void } = {}): Promise<RecorderScreenshot | null> {
    if (!this.#run || !this.#picture) return null
    // Read before the still is taken, so a slow still carries the moment at which it was asked
    // for.
    const timestamp = Math.round(this.#run.clock.elapsedMs)
    try {
      return { ...(await this.#picture.takeStill()), timestamp }
    } catch (error) {
      onError?.(errorMessage(error))
      return null
    }
  }

  /**
   * Never rejects. `transient` tells a failed sample, which may work next time, from having no
   * recording at all.
   */
  async sampleChangeFrame(): Promise<ChangeSample> {
    if (!this.#run || !this.#picture) return { ok: false, transient: false, reason: 'not-recording' }
    try {
      return await this.#picture.sampleChange()
    } catch (error) {
      return { ok: false, transient: true, reason: errorMessage(error) }
    }
  }

  stopChangeSampler(): void {}

  async #open(options: RecordingOptions, { signal }: AbortController): Promise<Run> {
    if (this.platform === 'darwin') void reportIfCapturePermissionsMissing(options.microphone ? 'both' : 'system')
    const plan = await planPicture(options.sourceId, this.platform)
    const clock = new PausableClock()
    const wantedSound = { signal, allowEchoDelay: plan.delivery !== 'page' }
    // Opened side by side, so neither waits for the other. The first failure rejects at once and
    // leaves the other to `#own`.
    const [{ picture, sessionId }, sound] = await Promise.all([
      this.#openPicture(plan, options, clock, signal),
      this.#own(openScreenSound(options, wantedSound), (opened) => opened?.close(), signal),
    ])
    const delay = sound?.graph?.savedDelay
    if (delay) void desktop.recorder.setAudioLatency(sessionId, delay).catch(logFailure('[ScreenRecorder]'))
    await picture.prepare()
    // `stop` may have come during the wait above; nothing has been recorded yet at this point.
    signal.throwIfAborted()

    const video = new SlicedFile(
      'video',
      (bytes) => desktop.recorder.sendChunk(sessionId, bytes),
      this.#onRecorderError,
    )
    const audio = new SlicedFile(
      'audio',
      (bytes) => desktop.recorder.sendAudioChunk(sessionId, bytes),
      reportAudioError,
    )
    // Time spent on opening does not count. The picture may restart the clock once more through
    // `onBegun`.
    clock.restart()
    picture.record(video, sound?.stream ?? null, audio)
    if (sound) audio.record(sound.stream, { mimeType: AUDIO_TYPE })
    // Sound opens paused and is let through once its recorders run.
    sound?.graph?.setPaused(false)
    this.#releases.push(() => audio.dropRecorder())
    await picture.recordNative()
    signal.throwIfAborted()
    const run = { sessionId, sound, video, audio, clock }
    this.#watch(run)
    this.#reportAudio(options, run)
    return run
  }

  /** With the session that it is recorded into: a capture that is refused leaves none. */
  async #openPicture(plan: PicturePlan, options: RecordingOptions, clock: PausableClock, signal: AbortSignal) {
    const display = await this.#own(openDisplay(plan, options), stopTracks, signal)
    // These are functions because the picture is made before its session exists, and the callbacks
    // can be replaced during a recording.
    const picture = new ScreenPicture(plan, display, options, {
      sessionId: () => this.#sessionId ?? '',
      elapsedSeconds: () => clock.elapsedMs / SECOND,
      onBegun: (elapsedMs) => clock.restart(elapsedMs),
      callbacks: () => this.#callbacks,
      onEnded: () => void this.#endByItself(getT(screenWords).t('screenRecPictureEnded')),
    })
    this.#picture = picture
    const { sessionId } = await desktop.recorder.startRecording({
      mimeType: picture.mimeType,
      nativeVideo: picture.delivery === 'native',
      canvasVideo: picture.delivery === 'joined',
    })
    // `start` has already failed and cleaned up by now, and `#sessionId` was not set, so nobody
    // else would discard this session.
    if (signal.aborted) discard(sessionId)
    signal.throwIfAborted()
    this.#sessionId = sessionId
    return { picture, sessionId }
  }

  /** Whatever comes of `opening` is closed at the end, or at once when the start has failed meanwhile. */
  async #own<Opened>(opening: Promise<Opened>, close: (opened: Opened) => void, signal: AbortSignal): Promise<Opened> {
    const opened = await opening
    if (signal.aborted) close(opened)
    signal.throwIfAborted()
    this.#releases.push(() => close(opened))
    return opened
  }

  #watch({ sessionId, sound, clock }: Run): void {
    let shownSecond = 0
    const timer = setInterval(() => {
      this.#callbacks.onAudioLevel?.(this.getAudioLevel())
      const second = Math.floor(clock.elapsedMs / SECOND)
      // Ten looks a second, but one tick per new second: at 1950 ms the second is 1, at 2050 ms it
      // is 2 and is reported. Second 0 is not reported at the start.
      if (second !== shownSecond) this.#callbacks.onDurationTick?.(second)
      shownSecond = second
    }, LEVEL_INTERVAL_MS)
    this.#releases.push(
      () => clearInterval(timer),
      finishBeforeQuit(() => this.stop()),
    )
    if (!sound?.graph) return
    const elapsedSeconds = () => clock.elapsedMs / SECOND
    const callbacks = () => this.#callbacks
    this.#releases.push(watchScreenSound({ graph: sound.graph, sessionId, elapsedSeconds, callbacks }))
  }

  #setPaused(isPaused: boolean): void {
    if (!this.#run || this.#stopped) return
    const { video, audio, sound, clock } = this.#run
    // Files and clock change together, so paused time stays out of both.
    for (const each of [video, audio, clock]) {
      if (isPaused) each.pause()
      else each.resume()
    }
    sound?.graph?.setPaused(isPaused)
    this.#picture?.setPaused(isPaused)
    this.#setState(isPaused ? 'paused' : 'recording')
  }

  async #end({ video, audio, sound, clock }: Run): Promise<void> {
    // The order matters from here: the picture settles, the video encodes its rest while its
    // recorder still lives, and the last slices drain before anything is released.
    await this.#picture?.settle()
    audio.stop()
    // A film that is recorded with its sound never begins without it.
    const isStuck = this.#picture?.delivery === 'page' && sound?.graph?.context.state === 'suspended'
    // One that is stopped at once may have no picture to wait for.
    if (video.isBegun || (clock.elapsedMs > 2 * SECOND && !isStuck)) await video.encodeRest(clock.elapsedMs)
    video.stop()
    const drain = await drainChunks([video, audio])
    if (drain.reason !== 'drained') {
      console.error('[ScreenRecorder] the end of the recording may be missing:', drain)
      recordingBreadcrumb('screen_recording_drain_incomplete', { ...drain }, 'error')
    }
    // Cleared before the state changes, so a listener that hears `idle` can start again at once.
    this.#run = null
    this.#release()
    this.#setState('idle')
  }

  /** Nobody asked for this end. What was recorded can be finished like any other recording. */
  async #endByItself(message: string): Promise<void> {
    if (!this.#run || this.#stopped) return
    // The ending comes first, so the listener of `onError` finds the recorder idle.
    await this.stop()
    this.#callbacks.onError?.(new Error(message))
  }

  #release(): void {
    // `splice` empties the list while handing it over, so no closing runs twice.
    for (const release of this.#releases.splice(0)) release()
    this.#picture?.close()
  }

  #setState(state: ScreenRecorderState): void {
    this.#state = state
    this.#callbacks.onStateChange?.(state)
  }

  /**
   * An arrow function, since it is passed on bare and still needs `this`. Unlike an audio error, a
   * video error ends the recording.
   */
  readonly #onRecorderError = (error: unknown) => {
    console.error('[ScreenRecorder] MediaRecorder error:', error)
    void this.#endByItself(sentenceIn(errorMessage(error)) ?? getT(screenWords).t('screenRecRecordingError'))
  }

  #reportAudio({ systemAudio, microphone, audio }: RecordingOptions, { sound }: Run): void {
    // A caller that brings its own stream gets no report, whatever the two flags say.
    if (audio) return
    const { system: systemTrack, microphone: micTrack } = sound?.graph?.tracks ?? {}
    // With both wanted and no microphone track, `true, true` is compared with `true, false`.
    // Without any sound both tracks count as missing.
    const outcome = evaluateAudioAcquisition(
      { system: systemAudio, microphone },
      { system: !!systemTrack, microphone: !!micTrack },
    )
    if (outcome.failed.length === 0) return
    captureRecordingAudioError('Screen recording started without an audio source', { ...outcome })
    this.#callbacks.onAudioSourceDegraded?.(outcome)
  }
}

/**
 * Not awaited: a discard that fails is logged and does not hide the error that led to it.
 */
function discard(sessionId: string): void {
  void desktop.recorder.discardRecording(sessionId).catch(logFailure('[ScreenRecorder]'))
}

/** The film keeps its sound; only what is transcribed from the separate file ends here. */
function reportAudioError(error: unknown): void {
  captureRecordingAudioError('Screen recording audio recorder failed', { error: errorMessage(error) })
}
