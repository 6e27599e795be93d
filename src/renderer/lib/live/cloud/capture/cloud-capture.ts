/*
 * Connects the capture graph of a cloud recording to its outputs and watches. A frame goes to the
 * clock, the recorded audio and the live stream, then feeds the meters and the published state. A
 * tick every second looks for a stalled backup and for idleness, which frames alone would not
 * show. Both paths can call `onIdle`: the frame path at the length limit, the tick after a long
 * silence. At the end `endFrames` stops the watches first and lets the outputs take what the graph
 * still delivers.
 */
import type { PcmFrame } from '@renderer/lib/audio/capture-graph'
import { isDigitalSilence } from '@renderer/lib/audio/health/capture-health-monitor'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import { CaptureBanner } from '../../capture-banner'
import { isAtLengthLimit } from '../../length-limit'
import { NO_LEVELS, roundLevel } from '../../levels'
import { OwnerSpeechTimeline } from '../../owner-speech-timeline'
import type { LiveStream } from '../live-stream'
import { BackupStallWatch } from './backup-stall-watch'
import { HealthWatch } from './health-watch'
import { IdleWatch } from './idle-watch'
import { RecordedAudio } from './recorded-audio'
import type { WatchedCapture } from './watched-capture'

/**
 * Ticks are due every second, so a gap of 31 seconds means that the timers stood still.
 */
const LONGEST_TICK_MS = 30 * SECOND

interface CloudCaptureOptions extends WatchedCapture {
  name: string
  stream: LiveStream
  isAlone(): boolean
  /** Nobody has spoken for the idle limit, or the recording has reached its greatest length. */
  onIdle(): void
  /** No sound arrives any more. The message can be shown. */
  onStalled(message: string): void
}

/** The sound of a cloud recording while it runs: hands each frame to every output, and watches over them. */
export class CloudCapture {
  readonly audio: RecordedAudio
  readonly banner: CaptureBanner
  readonly idle = new IdleWatch()
  readonly ownerSpeech = new OwnerSpeechTimeline()
  readonly #health: HealthWatch
  readonly #backupStall: BackupStallWatch
  #lastTickMs = performance.now()
  readonly #idleTick = setInterval(() => this.#tick(), SECOND)
  readonly #stops: Unsubscribe[]

  constructor(private readonly options: CloudCaptureOptions) {
    const { sessionId, name, graph, stream, clock, publisher, isAlone, onStalled } = options
    this.#health = new HealthWatch(options)
    this.banner = new CaptureBanner({
      sessionId,
      graph,
      clock,
      publish: (changes) => publisher.update(changes),
      onStalled,
      // Read when the banner asks, not now: the lock may be lost at any later time.
      wasWakeLockLost: () => this.#health.wasWakeLockLost,
    })
    this.audio = new RecordedAudio({
      sessionId,
      name,
      savedStream: graph.savedStream,
      isAlone,
      onRecorderError: (error) => this.#onRecorderError(error),
    })
    // Built after the banner and the audio, because it takes both.
    this.#backupStall = new BackupStallWatch(options, this.banner, { stream, audio: this.audio })
    this.#stops = [
      graph.on('frame', (frame) => this.#onFrame(frame)),
      graph.on('paused', (isPaused) => this.#onPaused(isPaused)),
    ]
    // Comes after the listeners are attached, so that they miss nothing the graph emits from here
    // on.
    graph.setPaused(false)
    // A backup that did not open takes the same path as one that stalls later.
    void this.audio.wav.opened.then((isOpen) => isOpen || this.#backupStall.onStalled('start-failed'))
  }

  /** Resolves after the last frame. */
  async endFrames(): Promise<void> {
    clearInterval(this.#idleTick)
    this.banner.stop()
    this.#health.stop()
    this.#backupStall.stop()
    await this.options.graph.finish()
    // The listeners stay until the graph has finished, or the last frames would be missing from
    // the outputs.
    for (const stop of this.#stops) stop()
  }

  #onFrame({ samples, startMs }: PcmFrame): void {
    const { graph, stream, clock, publisher, onIdle } = this.options
    // The clock goes first, since the duration and the length limit below are read from it.
    clock.addFrame(samples)
    this.audio.write(samples)
    stream.sendPcm(samples)

    // A missing, ended, disabled or muted microphone counts as 0, whatever its meter reads.
    const micRms = isHearing(graph.tracks.microphone) ? graph.readLevel('microphone') : 0
    const systemRms = graph.readLevel('system')
    const isAudible = !isDigitalSilence(samples)
    // With a single source there are no two levels to tell the owner from the others.
    if (graph.buses.microphone && graph.buses.system) this.ownerSpeech.record(startMs, micRms, systemRms)
    this.idle.onFrame(samples, micRms, isAudible)

    // A function, so that the mix is read only when levels are due. Otherwise `false` is spread,
    // which changes nothing.
    const readLevels = () => ({
      audioLevel: roundLevel(graph.readLevel('mix')),
      micLevel: roundLevel(micRms),
      systemLevel: roundLevel(systemRms),
    })
    publisher.update({
      duration: clock.duration,
      ...(graph.isPaused ? NO_LEVELS : clock.areLevelsDue && readLevels()),
    })
    if (!isAtLengthLimit(clock.recordedMs)) return
    // The cause is published before `onIdle` acts on it.
    publisher.update({ idleCause: 'length' })
    onIdle()
  }

  #onPaused(isPaused: boolean): void {
    this.audio.setPaused(isPaused)
    this.idle.restart()
  }

  #tick(): void {
    const { graph, publisher, onIdle } = this.options
    const isAwakeAgain = performance.now() - this.#lastTickMs > LONGEST_TICK_MS
    // Set before the return for a pause, so that a long pause is not taken for a sleep.
    this.#lastTickMs = performance.now()
    if (graph.isPaused) return
    // While the computer slept, nobody could speak.
    if (isAwakeAgain) this.idle.restart()
    this.#backupStall.check()
    const { idleSec, warning, autoPause, cause } = this.idle.decide()
    publisher.update({
      silenceDurationSec: idleSec,
      idleWarning: warning,
      idleCause: warning || autoPause ? cause : undefined,
    })
    // The state above is already published, so the cause is known when the recording pauses.
    if (autoPause) onIdle()
  }

  #onRecorderError(error?: { name?: string; message?: string }): void {
    const { name: errorName = 'unknown', message: errorMessage = 'unknown' } = error ?? {}
    const { elapsedMs } = this.options.clock
    recordingBreadcrumb('MediaRecorder error', { errorName, errorMessage, elapsedMs }, 'error')
    this.banner.handleAudioCaptureStopped('recorder', 'recorder-error')
  }
}

function isHearing(track: MediaStreamTrack | null): boolean {
  return track?.readyState === 'live' && track.enabled && !track.muted
}
