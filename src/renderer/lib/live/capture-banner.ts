import type { CaptureGraph } from '@renderer/lib/audio/capture-graph'
import { isDigitalSilence } from '@renderer/lib/audio/health/capture-health-monitor'
import { FrozenCaptureDetector } from '@renderer/lib/audio/meters/frozen-capture-detector'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { captureRecordingAudioError, recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Unsubscribe } from '@shared/events'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { CaptureState, CaptureStoppedReason } from './capture-state'
import type { RecordingClock } from './recording-clock'
import { captureBannerWords } from './words'

const PCM_STALL_AUTO_STOP_AFTER_MS = 30 * SECOND
/** In ticks of a second, because a page that was busy or asleep gets a single one for all that time. */
const STALLED_AFTER_TICKS = 5
const RECOVER_AFTER_TICKS = 10
const LONGEST_TICK_MS = 30 * SECOND
/** A context without a device never answers `resume`. */
const RESUME_LIMIT_MS = 3 * SECOND
/** The graph mostly gets its context to run again by itself. */
const RESTART_GRACE_MS = SECOND
const SOUND_BACK_LIMIT_MS = 8 * SECOND

/** Who raised the banner. Each takes back only its own. */
type Cause = 'recorder' | 'context' | 'stall' | 'freeze' | 'backup'

interface WatchedSound {
  sessionId: string
  graph: CaptureGraph
  clock: RecordingClock
  publish(
    changes: Partial<Pick<CaptureState, 'audioCaptureStopped' | 'audioCaptureStoppedReason' | 'pcmStallSec'>>,
  ): void
  /** Waiting would only look like recording, so it has to end. The message can be shown. */
  onStalled(message: string): void
  wasWakeLockLost?(): boolean
}

/**
 * The warning that no sound arrives although the status still reads `recording`, and what is done about it. A silent room
 * is no reason: its sound arrives.
 */
export class CaptureBanner {
  readonly #freeze = new FrozenCaptureDetector()
  readonly #ticker = setInterval(() => this.#tick(), SECOND)
  readonly #stops: Unsubscribe[]
  #raised: { cause: Cause; audioCaptureStoppedAtMs: Milliseconds } | null = null
  #ticksWithoutSound = 0
  #lastTickMs = performance.now()
  #lastAudibleMs = performance.now()

  constructor(private readonly sound: WatchedSound) {
    const { graph } = sound
    this.#stops = [
      graph.on('tick', () => this.#onSound()),
      graph.on('frame', ({ samples }) => isDigitalSilence(samples) || this.#onAudible()),
      graph.on('paused', () => this.#restart()),
      this.#watchContext(graph.context),
    ]
  }

  get isShowing(): boolean {
    return this.#raised !== null
  }

  /** Whatever waits for the sound has nothing to do meanwhile. */
  get isStalled(): boolean {
    return this.#ticksWithoutSound >= STALLED_AFTER_TICKS
  }

  handleAudioCaptureStopped(cause: Cause, reason: CaptureStoppedReason): void {
    if (this.#raised) return
    const { sessionId, clock, publish } = this.sound
    const { t } = getT(captureBannerWords)
    this.#raised = { cause, audioCaptureStoppedAtMs: performance.now() }
    captureRecordingAudioError('Recording audio capture stopped', { sessionId, reason, elapsedMs: clock.elapsedMs })
    desktop.notifications
      .show(t('liveCaptureStoppedTitle'), t('liveCaptureStoppedBody'))
      .catch(logFailure('[Recording] could not show the notification:'))
    publish({ audioCaptureStopped: true, audioCaptureStoppedReason: reason })
  }

  /** Returns whether the banner went. */
  clear(cause: Cause): boolean {
    if (this.#raised?.cause !== cause) return false
    this.#raised = null
    this.sound.publish({ audioCaptureStopped: false, audioCaptureStoppedReason: undefined })
    return true
  }

  async tryResumeAudioCapture(): Promise<boolean> {
    const { context } = this.sound.graph
    if (context.state !== 'running') await settlesWithin(context.resume(), RESUME_LIMIT_MS)
    if (context.state !== 'running' || (this.isStalled && !(await this.#replaceAudioService()))) return false
    if (this.#raised) this.clear(this.#raised.cause)
    return true
  }

  stop(): void {
    clearInterval(this.#ticker)
    for (const stop of this.#stops.splice(0)) stop()
  }

  #tick(): void {
    const { graph, clock, publish } = this.sound
    if (performance.now() - this.#lastTickMs > LONGEST_TICK_MS) this.#restart()
    this.#lastTickMs = performance.now()
    if (graph.isPaused) return
    this.#ticksWithoutSound++
    publish({ pcmStallSec: Math.floor(clock.stallMs / SECOND) })
    if (this.isStalled) this.handleAudioCaptureStopped('stall', this.#findReason())
    if (this.#ticksWithoutSound === RECOVER_AFTER_TICKS) void this.tryResumeAudioCapture()
    this.#checkFreeze()
    if (this.#isAutoStopDue()) this.#triggerAutoStopOnPcmStall()
  }

  #onSound(): void {
    this.#ticksWithoutSound = 0
    this.sound.clock.restartStall()
    this.clear('stall')
  }

  #onAudible(): void {
    this.#lastAudibleMs = performance.now()
    if (this.clear('freeze')) recordingBreadcrumb('capture_frozen_recovered', { sessionId: this.sound.sessionId })
  }

  /** No sound was due before: in a pause, or while the computer slept. */
  #restart(): void {
    this.#ticksWithoutSound = 0
    this.#lastAudibleMs = performance.now()
    this.sound.clock.restartStall()
  }

  /** A frozen capture still delivers frames and ends no track, so only its levels give it away. */
  #checkFreeze(): void {
    const { sessionId, graph } = this.sound
    const now = performance.now()
    this.#freeze.sample([graph.readLevel('microphone'), graph.readLevel('system')], now)
    if (this.isShowing || !this.#freeze.isFrozen(now, this.#lastAudibleMs)) return
    const silentForSec = Math.floor((now - this.#lastAudibleMs) / SECOND)
    const details = { sessionId, silentForSec, recordingContextState: graph.context.state }
    recordingBreadcrumb('capture_frozen', details, 'error')
    this.handleAudioCaptureStopped('freeze', this.#findReason())
  }

  #findReason(): CaptureStoppedReason {
    return this.sound.graph.context.state === 'suspended' ? 'context-suspended' : 'unknown'
  }

  /** Both the banner and the last sound are that old. */
  #isAutoStopDue(): boolean {
    const bannerAgeMs = this.#raised ? performance.now() - this.#raised.audioCaptureStoppedAtMs : 0
    return Math.min(bannerAgeMs, this.sound.clock.stallMs) >= PCM_STALL_AUTO_STOP_AFTER_MS
  }

  #triggerAutoStopOnPcmStall(): void {
    const { sessionId, clock, onStalled, wasWakeLockLost } = this.sound
    const details = { sessionId, stallMs: Math.round(clock.stallMs), recoveryAttempted: wasWakeLockLost?.() ?? false }
    captureRecordingAudioError('Recording stopped because no sound arrived', details)
    this.stop()
    onStalled(getT(captureBannerWords).t('liveCaptureAutoStopped'))
  }

  /** The browser's process for sound may hang. When it ends, the browser starts another, and the devices open again. */
  async #replaceAudioService(): Promise<boolean> {
    if (!(await desktop.audio.reconnectSoundServer().catch(() => false))) return false
    let stopListening = () => {}
    const soundIsBack = new Promise<void>((resolve) => {
      stopListening = this.sound.graph.on('tick', resolve)
    })
    return settlesWithin(soundIsBack, SOUND_BACK_LIMIT_MS).finally(stopListening)
  }

  #watchContext(context: AudioContext): Unsubscribe {
    let raising: ReturnType<typeof setTimeout> | undefined
    const onChange = () => {
      clearTimeout(raising)
      if (context.state === 'running') this.clear('context')
      else raising = setTimeout(() => this.handleAudioCaptureStopped('context', 'context-suspended'), RESTART_GRACE_MS)
    }
    context.addEventListener('statechange', onChange)
    return () => {
      clearTimeout(raising)
      context.removeEventListener('statechange', onChange)
    }
  }
}
