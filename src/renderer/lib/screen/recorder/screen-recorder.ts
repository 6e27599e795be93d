import { stopTracks } from '@renderer/lib/audio/release'
import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { finishBeforeQuit } from '@renderer/lib/live/main-state'
import { captureRecordingAudioError, recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import { SECOND, type Seconds } from '@shared/time/durations'
import { readChangeFrame } from '../changes/change-frame'
import { requestDisplay } from '../display-request'
import { takeStill } from '../picture/still'
import { evaluateAudioAcquisition, openScreenSound, type ScreenSound } from '../sound/open'
import { watchScreenSound } from '../sound/watch'
import { screenWords } from '../words'
import { drainChunks } from './drain'
import { PausableClock } from './pausable-clock'
import { captureConstraints, findVideoType, videoBitRate } from './quality'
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
  display: MediaStream
  sound: ScreenSound | null
  video: SlicedFile
  audio: SlicedFile
  clock: PausableClock
  shownSecond: Seconds
  releases: Unsubscribe[]
}

/** It can record again once it is idle. */
export function createScreenRecorder(): ScreenRecorder {
  return new PageScreenRecorder()
}

class PageScreenRecorder implements ScreenRecorder {
  negotiatedMimeType = findVideoType()
  #callbacks: ScreenRecorderCallbacks = {}
  #state: ScreenRecorderState = 'idle'
  /** Stays after the end, so that the recording can be finished. */
  #sessionId: string | null = null
  #starting: AbortController | null = null
  #run: Run | null = null
  #stopped: Promise<void> | null = null
  #changeSeq = 0

  async start(options: RecordingOptions): Promise<void> {
    if (this.#starting || this.#run) throw new Error('This recorder is recording already')
    const starting = new AbortController()
    this.#starting = starting
    this.#sessionId = null
    const releases: Unsubscribe[] = []
    try {
      await this.#open(options, starting.signal, releases)
    } catch (error) {
      for (const release of releases) release()
      throw error
    } finally {
      this.#starting = null
    }
  }

  /** Also while it starts. */
  async stop(): Promise<void> {
    this.#starting?.abort()
    if (!this.#run) return
    this.#stopped ??= this.#stopRun(this.#run)
    await this.#stopped
  }

  pause(): void {
    if (this.#state !== 'recording' || !this.#run) return
    const { video, audio, sound, clock } = this.#run
    for (const file of [video, audio]) file.pause()
    sound?.graph?.setPaused(true)
    clock.pause()
    this.#setState('paused')
  }

  resume(): void {
    if (this.#state !== 'paused' || !this.#run) return
    const { video, audio, sound, clock } = this.#run
    for (const file of [video, audio]) file.resume()
    sound?.graph?.setPaused(false)
    clock.resume()
    this.#setState('recording')
  }

  getState(): ScreenRecorderState {
    return this.#state
  }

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

  isNativeVideo(): boolean {
    return false
  }

  isCanvasVideoMux(): boolean {
    return false
  }

  async captureScreenshot({ onError }: { onError?(reason: string): void } = {}): Promise<RecorderScreenshot | null> {
    const [track] = this.#run?.display.getVideoTracks() ?? []
    if (!this.#run || !track) return null
    const timestamp = Math.round(this.#run.clock.elapsedMs)
    try {
      return { ...(await takeStill(track)), timestamp }
    } catch (error) {
      onError?.(errorMessage(error))
      return null
    }
  }

  async sampleChangeFrame(): Promise<ChangeSample> {
    const [track] = this.#run?.display.getVideoTracks() ?? []
    if (!track) return { ok: false, transient: false, reason: 'not-recording' }
    try {
      const frame = await readChangeFrame(track)
      return { ok: true, seq: ++this.#changeSeq, frame }
    } catch (error) {
      return { ok: false, transient: true, reason: errorMessage(error) }
    }
  }

  stopChangeSampler(): void {}

  /** What it opens is in `releases` by the time it rejects. */
  async #open(options: RecordingOptions, signal: AbortSignal, releases: Unsubscribe[]): Promise<void> {
    const display = await requestDisplay(options.sourceId, captureConstraints(options))
    releases.push(() => stopTracks(display))
    signal.throwIfAborted()
    const sound = await openScreenSound(options, { signal, allowEchoDelay: false })
    if (sound) releases.push(() => sound.close())
    const { sessionId } = await desktop.recorder.startRecording({
      mimeType: this.negotiatedMimeType,
      nativeVideo: false,
      canvasVideo: false,
    })
    releases.push(finishBeforeQuit(() => this.stop()))
    this.#sessionId = sessionId
    this.#record({ display, sound, releases }, sessionId)
    this.#reportAudio(options, sound)
  }

  #record({ display, sound, releases }: Pick<Run, 'display' | 'sound' | 'releases'>, sessionId: string): void {
    const onError = (error: unknown) => {
      console.error('[ScreenRecorder] MediaRecorder error:', error)
      void this.#endByItself((error as Error | undefined)?.message || getT(screenWords).t('screenRecRecordingError'))
    }
    const video = new SlicedFile('video', (bytes) => desktop.recorder.sendChunk(sessionId, bytes), onError)
    const audio = new SlicedFile('audio', (bytes) => desktop.recorder.sendAudioChunk(sessionId, bytes), onError)
    const [picture] = display.getVideoTracks()
    const audioTracks = sound?.stream.getAudioTracks() ?? []
    video.record(new MediaStream([...display.getVideoTracks(), ...audioTracks]), {
      mimeType: this.negotiatedMimeType,
      videoBitsPerSecond: videoBitRate(picture?.getSettings() ?? {}),
    })
    if (sound) audio.record(sound.stream, { mimeType: AUDIO_TYPE })
    sound?.graph?.setPaused(false)

    const onPictureEnded = () => void this.#endByItself(getT(screenWords).t('screenRecPictureEnded'))
    picture?.addEventListener('ended', onPictureEnded)
    const run = { display, sound, video, audio, clock: new PausableClock(), shownSecond: 0, releases }
    const ticks = setInterval(() => this.#tick(run), LEVEL_INTERVAL_MS)
    releases.push(() => clearInterval(ticks))
    if (sound?.graph) {
      const elapsedSeconds = () => this.getElapsedSeconds()
      const callbacks = () => this.#callbacks
      releases.push(watchScreenSound({ graph: sound.graph, sessionId, elapsedSeconds, callbacks }))
    }
    this.#run = run
    this.#stopped = null
    this.#setState('recording')
  }

  #tick(run: Run): void {
    const { elapsedMs } = run.clock
    this.#callbacks.onAudioLevel?.(this.getAudioLevel())
    const second = Math.floor(elapsedMs / SECOND)
    if (second === run.shownSecond) return
    run.shownSecond = second
    this.#callbacks.onDurationTick?.(second)
  }

  async #stopRun(run: Run): Promise<void> {
    const files = [run.video, run.audio]
    for (const file of files) file.stop()
    const drain = await drainChunks(files)
    if (drain.reason !== 'drained') {
      console.error('[ScreenRecorder] the end of the recording may be missing:', drain)
      recordingBreadcrumb('screen_recording_drain_incomplete', { ...drain }, 'error')
    }
    for (const release of run.releases) release()
    this.#run = null
    this.#setState('idle')
  }

  /** Nobody asked for this end. What was recorded can be finished like any other recording. */
  async #endByItself(message: string): Promise<void> {
    if (!this.#run || this.#stopped) return
    await this.stop()
    this.#callbacks.onError?.(new Error(message))
  }

  #setState(state: ScreenRecorderState): void {
    this.#state = state
    this.#callbacks.onStateChange?.(state)
  }

  #reportAudio(wanted: RecordingOptions, sound: ScreenSound | null): void {
    if (wanted.audio) return
    const { tracks } = sound?.graph ?? {}
    const acquired = { system: !!tracks?.system, microphone: !!tracks?.microphone }
    const audio = evaluateAudioAcquisition({ system: wanted.systemAudio, microphone: wanted.microphone }, acquired)
    if (audio.failed.length === 0) return
    captureRecordingAudioError('Screen recording started without an audio source', { ...audio })
    this.#callbacks.onAudioSourceDegraded?.(audio)
  }
}
