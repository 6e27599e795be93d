import { type CaptureGraph, PCM_FRAME_MS } from '@renderer/lib/audio/capture-graph'
import { CaptureHealthMonitor } from '@renderer/lib/audio/health/capture-health-monitor'
import { reportCaptureRateLow } from '@renderer/lib/audio/health/capture-rate'
import { watchForDeadMic } from '@renderer/lib/audio/health/dead-mic-watch'
import { meanLevel } from '@renderer/lib/audio/meters/mean-level'
import type { Unsubscribe } from '@shared/events'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { CaptureBanner } from '../capture-banner'
import type { CaptureState } from '../capture-state'
import { type CompressedRecorder, startCompressedRecorder } from '../compressed-recorder'
import { isAtLengthLimit } from '../length-limit'
import { NO_LEVELS, roundLevel } from '../levels'
import { RecordingClock } from '../recording-clock'
import { watchSources } from '../source-watch'
import { LOG_TAG } from './log-tag'

const AUDIO_ACTIVITY_THRESHOLD = 0.005
/** A steady level must not redraw the page ten times a second. */
const LEVEL_HYSTERESIS = 0.05

interface CaptureOutputs {
  sessionId: string
  previewOnly: boolean
  onFrame(frame: Int16Array): void
  publish(changes: Partial<CaptureState<Seconds>>): void
  /** The recording has reached its greatest length. */
  onLengthLimit(): void
  /** No sound arrives any more. The message can be shown. */
  onStalled(message: string): void
}

/** The sound of one recording from the moment its devices are open: frames, saved file, clock and levels. */
export class DeviceCapture {
  /** Since the epoch. */
  readonly startedAt: Milliseconds = Date.now()
  readonly #clock = new RecordingClock()
  readonly #recorder: CompressedRecorder | null
  readonly #captureHealth: CaptureHealthMonitor
  /** The stream of a preview belongs to its caller, who also records it. */
  readonly banner: CaptureBanner | null
  readonly #stops: Unsubscribe[]
  #lastNonSilentMs: Milliseconds = 0
  #audioLevel = 0

  constructor(
    readonly graph: CaptureGraph,
    private readonly outputs: CaptureOutputs,
  ) {
    const { sessionId, previewOnly, publish, onStalled } = outputs
    const mode = previewOnly ? 'local_preview' : 'local'
    this.#captureHealth = new CaptureHealthMonitor(
      LOG_TAG,
      () => ({ contexts: { mix48k: graph.context }, tracks: graph.tracks }),
      { onRateLow: (report) => reportCaptureRateLow(report, { sessionId, mode, pcmContext: graph.context }) },
    ).attach()

    this.#stops = [
      graph.on('frame', ({ samples }) => this.#handleFrame(samples)),
      graph.on('source-replaced', () => this.#captureHealth.attach()),
      () => this.#captureHealth.detach(),
    ]
    this.banner = previewOnly ? null : new CaptureBanner({ sessionId, graph, clock: this.#clock, publish, onStalled })
    if (!previewOnly) {
      this.#stops.push(watchSources(graph, publish), watchForDeadMic(graph, sessionId), () => this.banner?.stop())
    }
    this.#recorder = previewOnly ? null : startCompressedRecorder(graph.savedStream, { logTag: LOG_TAG })
    graph.setPaused(false)
  }

  get recordedSec(): Seconds {
    return this.#clock.recordedMs / SECOND
  }

  /** Frames and saved file stop in the same moment, so words and sound keep the same times. */
  setPaused(isPaused: boolean): void {
    this.graph.setPaused(isPaused)
    if (isPaused) this.#recorder?.pause()
    else this.#recorder?.resume()
    this.#captureHealth.restartRateWindow()
    this.#audioLevel = 0
  }

  /** Releases the devices, and returns the saved file. One that `isIncomplete` is not the whole recording. */
  async close(): Promise<{ blob: Blob | null; isIncomplete: boolean }> {
    const [blob = null] = await Promise.all([this.#recorder?.finalizeRecorder(), this.#teardownCapture()])
    return { blob, isIncomplete: this.#recorder?.isIncomplete ?? false }
  }

  async discard(): Promise<void> {
    this.#recorder?.discardCompressedRecorder()
    await this.#teardownCapture()
  }

  #teardownCapture(): Promise<void> {
    for (const stop of this.#stops.splice(0)) stop()
    return this.graph.close()
  }

  #handleFrame(samples: Int16Array): void {
    this.#clock.addFrame(samples)
    this.#captureHealth.onPcmFrame(samples, PCM_FRAME_MS)
    this.outputs.onFrame(samples)

    const { recordedMs, duration } = this.#clock
    const level = meanLevel(samples)
    if (level > AUDIO_ACTIVITY_THRESHOLD) this.#lastNonSilentMs = recordedMs
    if (Math.abs(level - this.#audioLevel) > LEVEL_HYSTERESIS) this.#audioLevel = level
    this.outputs.publish({
      duration,
      silenceDurationSec: Math.floor((recordedMs - this.#lastNonSilentMs) / SECOND),
      ...(this.graph.isPaused ? NO_LEVELS : this.#clock.areLevelsDue && this.#readLevels()),
    })
    if (!this.outputs.previewOnly && isAtLengthLimit(recordedMs)) this.outputs.onLengthLimit()
  }

  #readLevels(): typeof NO_LEVELS {
    return {
      audioLevel: this.#audioLevel,
      micLevel: roundLevel(this.graph.readLevel('microphone')),
      systemLevel: roundLevel(this.graph.readLevel('system')),
    }
  }
}
