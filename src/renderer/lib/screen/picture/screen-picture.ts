import { stopTracks } from '@renderer/lib/audio/release'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { AppError } from '@shared/errors'
import type { StartedVideoCapture } from '@shared/recordings/screen-session'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { readChangeFrame } from '../changes/change-frame'
import { PausableClock } from '../recorder/pausable-clock'
import { findVideoType, presetHeight, videoBitRate } from '../recorder/quality'
import type { SlicedFile } from '../recorder/slices'
import type { ChangeSample, RecordingOptions, ScreenRecorderCallbacks } from '../recorder/types'
import { isBlackAtStart, probeWindowPicture, sampleTrack, watchForBlackPicture } from './black-picture'
import { probeEncoder } from './encoder-probe'
import { isWindowSource, type PicturePlan, type VideoDelivery } from './open'
import { openSoftwareCanvas, type SoftwareCanvas } from './software-canvas'
import { type Still, takeStill } from './still'

/** A recorder of picture and sound writes nothing before it has both. */
const STALLED_AFTER: Seconds = 8
const FIRST_FRAME_CHECK_MS: Milliseconds = 100
/** A busy computer takes as long to encode a frame that came at once. */
const NOTICEABLE_LAG: Seconds = 0.4

interface PictureEvents {
  sessionId(): string
  elapsedSeconds(): Seconds
  /** The film begins only now, or began this long ago. */
  onBegun(elapsedMs: Milliseconds): void
  callbacks(): ScreenRecorderCallbacks
  /** The screen or window is gone. */
  onEnded(): void
}

type StartedNative = Extract<StartedVideoCapture, { ok: true }>

/** The picture of one recording. When a capture gives none, it moves to another one. */
export class ScreenPicture {
  delivery: VideoDelivery
  readonly #checks = new AbortController()
  readonly #mimeType = findVideoType()
  #canvas: SoftwareCanvas | null = null
  readonly #soundClock = new PausableClock()
  #switching: Promise<void> = Promise.resolve()
  #changeSeq = 0

  constructor(
    private readonly plan: PicturePlan,
    private display: MediaStream | null,
    private readonly options: RecordingOptions,
    private readonly events: PictureEvents,
  ) {
    this.delivery = display ? plan.delivery : 'native'
  }

  get mimeType(): string {
    return this.delivery === 'native' ? 'video/mp4' : this.#mimeType
  }

  /** Everything that takes time, so that `record` can start together with the sound. */
  async prepare(): Promise<void> {
    if (this.delivery === 'joined' && this.plan.route === 'chromium' && this.display) {
      await this.#openCanvas(this.display)
    }
  }

  /** `soundFile` gets the same sound alone. */
  record(file: SlicedFile, sound: MediaStream | null, soundFile: SlicedFile): void {
    this.#soundClock.restart()
    const display = this.display
    const [track] = display?.getVideoTracks() ?? []
    if (!display || !track) return
    // The window was closed while the sound was opened.
    if (track.readyState === 'ended') throw new DOMException('The picture has ended', 'NotFoundError')
    track.addEventListener('ended', () => this.events.onEnded(), { signal: this.#checks.signal })
    this.#tellResolution(track.getSettings().height)

    if (this.plan.gpu?.healthy) {
      probeEncoder(file, {
        onBlack: () => this.#startSwitch(() => this.#switchToCanvas(file, display)),
        isKnownBlack: this.plan.gpu.debugForceEncoderBlack,
      })
    }
    const hasSound = this.delivery === 'page' && sound !== null
    this.#recordPage(file, [
      ...(this.#canvas?.stream ?? display).getVideoTracks(),
      ...(hasSound ? sound.getAudioTracks() : []),
    ])
    if (hasSound) this.#rescueWhenStalled(file, display, soundFile)
    if (this.plan.route === 'chromium-window') void this.#watchWindow(file, track)
    else void this.#warnIfBlack(track)
  }

  /** After `record`: the main process takes a moment to begin, and leaves out the sound before that. */
  async recordNative(): Promise<void> {
    if (this.display) return
    const isFallback = this.plan.route === 'chromium-window'
    const started = await this.#startNative(isFallback)
    if (isFallback) this.#tellWindowFallback('capture-failed', started, 0)
  }

  setPaused(isPaused: boolean): void {
    if (isPaused) this.#soundClock.pause()
    else this.#soundClock.resume()
    if (this.delivery === 'native') this.#startSwitch(() => this.#pauseNative(isPaused))
  }

  /** Ends the checks, and waits for a change of the capture that is under way. */
  async settle(): Promise<void> {
    this.#checks.abort()
    await this.#switching
  }

  close(): void {
    this.#checks.abort()
    this.#canvas?.close()
    stopTracks(this.display)
  }

  /** The picture at this moment, in the recording's own size. */
  async takeStill(): Promise<Still> {
    if (this.display) return takeStill(this.#requireTrack())
    const still = await desktop.recorder.captureNativeScreenshot(this.events.sessionId())
    if (!still.ok) throw new Error(still.error)
    return still
  }

  async sampleChange(): Promise<ChangeSample> {
    if (this.display) return { ok: true, seq: ++this.#changeSeq, frame: await readChangeFrame(this.#requireTrack()) }
    const sample = await desktop.recorder.sampleChangeFrame(this.events.sessionId())
    if (!sample.ok) return { ok: false, transient: sample.pending ?? false, reason: sample.error ?? '' }
    const { seq, ...frame } = sample
    return { ok: true, seq, frame }
  }

  /** When the sound would have begun without its pauses, by the computer's clock as it is set now. */
  get #soundStartedAt(): Milliseconds {
    return Date.now() - this.#soundClock.elapsedMs
  }

  #requireTrack(): MediaStreamTrack {
    const track = this.display?.getVideoTracks()[0]
    if (!track) throw new Error('There is no picture')
    return track
  }

  #recordPage(file: SlicedFile, tracks: MediaStreamTrack[]): void {
    const videoBitsPerSecond = videoBitRate(this.#requireTrack().getSettings(), this.options.frameRate)
    file.record(new MediaStream(tracks), { mimeType: this.#mimeType, videoBitsPerSecond })
  }

  /** The picture alone: a recorder that waits for sound for ever would write nothing at all. */
  #rescueWhenStalled(file: SlicedFile, display: MediaStream, soundFile: SlicedFile): void {
    const { signal } = this.#checks
    const timer = setInterval(() => {
      // On a slow computer the encoder is still being looked at, and a second recorder's header would spoil the file.
      const isWritten = file.isBegun || file.isHolding || this.delivery !== 'page'
      // With sound, it waits for its first picture to be encoded, and another recorder would begin with that anew.
      const isPatient = this.events.elapsedSeconds() < STALLED_AFTER || soundFile.isBegun
      if (!isWritten && isPatient) return
      clearInterval(timer)
      if (isWritten) return
      console.error('[ScreenRecorder] the recorder writes nothing; recording the picture without sound')
      recordingBreadcrumb('screen_recording_video_only', {}, 'error')
      this.#recordLate(file, display)
    }, SECOND)
    signal.addEventListener('abort', () => clearInterval(timer))
  }

  /** Returns how much later than the sound the page's file begins. */
  #recordLate(file: SlicedFile, picture: MediaStream): Seconds {
    this.delivery = 'joined'
    const lag = this.events.elapsedSeconds()
    this.#tellLag(lag)
    this.#recordPage(file, picture.getVideoTracks())
    // The file begins with its first frame, which comes late where nothing moves, and on a busy computer.
    const asking = setInterval(() => file.requestData(), FIRST_FRAME_CHECK_MS)
    this.#checks.signal.addEventListener('abort', () => clearInterval(asking))
    file.onBegun = () => {
      clearInterval(asking)
      const begunAt = this.events.elapsedSeconds()
      if (begunAt - lag > NOTICEABLE_LAG) this.#tellLag(begunAt)
    }
    return lag
  }

  #tellLag(lag: Seconds): void {
    desktop.recorder
      .setPictureLag(this.events.sessionId(), lag)
      .catch(logFailure('[ScreenRecorder] picture and sound will be out of step:'))
  }

  async #warnIfBlack(track: MediaStreamTrack): Promise<void> {
    if (!(await isBlackAtStart(track, this.#checks.signal))) return
    console.error('[ScreenRecorder][black-probe] the picture is black; the recording continues')
    this.events.callbacks().onBlackFrameWarning?.()
  }

  async #watchWindow(file: SlicedFile, track: MediaStreamTrack): Promise<void> {
    const { signal } = this.#checks
    const readSample = () => sampleTrack(track)
    const verdict = await probeWindowPicture(readSample, signal)
    if (verdict === 'fallback') this.#startSwitch(() => this.#switchToNative(file))
    await this.#switching
    if (this.delivery === 'native') return
    const onBlack = (kind: string) => {
      const details = { kind, elapsedSeconds: Math.round(this.events.elapsedSeconds()) }
      console.warn('[ScreenRecorder] the window gives no picture, as when it is minimised; the recording continues')
      recordingBreadcrumb('screen_recording_window_reprobe_black', details, 'warning')
      this.events.callbacks().onBlackFrameWarning?.()
    }
    await watchForBlackPicture(readSample, onBlack, signal)
  }

  /** The recording goes on with what it has when this fails. */
  #startSwitch(change: () => Promise<void>): void {
    if (this.#checks.signal.aborted) return
    this.#switching = change().catch((error: unknown) => {
      console.error('[ScreenRecorder] the recording stays with a black picture:', error)
      this.events.callbacks().onBlackFrameWarning?.()
    })
  }

  async #switchToNative(file: SlicedFile): Promise<void> {
    const discardedSeconds = this.events.elapsedSeconds()
    const started = await this.#startNative(true)
    file.dropRecorder()
    stopTracks(this.display)
    this.display = null
    this.delivery = 'native'
    const { sourceId, displayId } = this.options
    // It is still round the window, and now the whole display is recorded.
    desktop.recorder.showBorder(sourceId, displayId).catch(logFailure('[ScreenRecorder] no border:'))
    this.#tellWindowFallback('black-frames', started, discardedSeconds)
    if (this.#soundClock.isPaused) await this.#pauseNative(true)
  }

  /** None of the black beginning may be in the file: a second recorder's header would spoil it. */
  async #switchToCanvas(file: SlicedFile, display: MediaStream): Promise<void> {
    const canvas = await this.#openCanvas(display).catch((error: unknown) => {
      file.releaseHeld()
      throw error
    })
    if (file.isBegun) throw new Error('It is too late to switch: the file has begun')
    file.dropHeld()
    const videoStartLagSeconds = this.#recordLate(file, canvas.stream)
    const { reason, videoEncode } = this.plan.gpu ?? { reason: 'unknown', videoEncode: '' }
    this.events
      .callbacks()
      .onMacEncoderBlackFallback?.({ videoStartLagSeconds, gpuReason: reason, gpuVideoEncode: videoEncode })
  }

  async #openCanvas(display: MediaStream): Promise<SoftwareCanvas> {
    this.#canvas = await openSoftwareCanvas(display, this.options.frameRate)
    return this.#canvas
  }

  #pauseNative(isPaused: boolean): Promise<void> {
    const sessionId = this.events.sessionId()
    return isPaused
      ? desktop.recorder.pauseVideoCapture(sessionId)
      : desktop.recorder.resumeVideoCapture(sessionId, this.#soundStartedAt)
  }

  async #startNative(isWindowFallback: boolean): Promise<StartedNative> {
    const { sourceId, displayId, frameRate, resolution } = this.options
    const started = await desktop.recorder.startVideoCapture({
      displayId,
      frameRate,
      resolutionPreset: resolution,
      cursor: true,
      audioStartEpochMs: this.#soundStartedAt,
      ...(isWindowFallback && { windowFallback: { sourceId } }),
    })
    if (!started.ok) throw new AppError('native-capture-failed', started.error)
    this.events.onBegun(Date.now() - started.startedAtEpochMs)
    this.#tellResolution(started.captureHeight)
    return started
  }

  #tellWindowFallback(
    reason: 'capture-failed' | 'black-frames',
    { fallbackDisplayLabel = '', fallbackDisplayResolvedFrom = '' }: StartedNative,
    discardedVideoSeconds: Seconds,
  ): void {
    this.events.callbacks().onWindowCaptureFallback?.({
      reason,
      resolvedFrom: fallbackDisplayResolvedFrom,
      displayLabel: fallbackDisplayLabel,
      discardedVideoSeconds,
    })
  }

  /** A window is as high as it is. */
  #tellResolution(captureHeight: number | undefined): void {
    const requestedHeight = presetHeight(this.options.resolution)
    if (!captureHeight || captureHeight === requestedHeight || isWindowSource(this.options.sourceId)) return
    const reason = requestedHeight ? 'source-too-small' : 'unknown-preset'
    this.events
      .callbacks()
      .onResolutionNotHonoured?.({ captureHeight, requestedHeight: requestedHeight ?? captureHeight, reason })
  }
}
