/*
 * Keeps count of the local transcriptions under way, calls listeners when the count falls back to
 * zero, and answers whether meeting detection should hold off. Callers pair each begin with an end
 * that has the same `live` flag, since the two counters fall separately. Listeners and pause
 * signals stay in their sets until they are unsubscribed or stop() clears them; stop() leaves the
 * counters as they are.
 */
import type { Service } from '@main/lifecycle'
import { getRecordingState } from '@main/recording/state'
import { createLogger } from '@node/log'
import type { Unsubscribe } from '@shared/events'

const log = createLogger('local-transcription-activity')

/** Counts the transcriptions that run on this computer, so that other heavy work can stay out of their way. */
export class LocalTranscriptionActivity implements Service {
  #count = 0
  #liveCount = 0
  readonly #idleListeners = new Set<() => void>()
  readonly #pauseSignals = new Set<() => boolean>()

  beginLocalTranscription({ live = false } = {}): void {
    this.#count++
    if (live) this.#liveCount++
  }

  /** An end too many is harmless. */
  endLocalTranscription({ live = false } = {}): void {
    if (live && this.#liveCount > 0) this.#liveCount--
    // With two running, the first end leaves one and returns, and the second reaches zero and goes
    // on to the listeners. The test for zero comes first, so the count can't turn negative.
    if (this.#count === 0 || --this.#count > 0) return
    // A copy, so that a listener can unsubscribe itself or add another without changing this
    // round.
    for (const listener of [...this.#idleListeners]) {
      try {
        listener()
      } catch (error) {
        log.warn('idle listener threw:', error)
      }
    }
  }

  isLocalTranscriptionActive(): boolean {
    return this.#count > 0
  }

  isLiveLocalTranscriptionActive(): boolean {
    return this.#liveCount > 0
  }

  /** Called each time the last running transcription ends. */
  onLocalTranscriptionIdle(listener: () => void): Unsubscribe {
    this.#idleListeners.add(listener)
    return () => void this.#idleListeners.delete(listener)
  }

  registerMeetingDetectionPauseSignal(shouldPause: () => boolean): Unsubscribe {
    this.#pauseSignals.add(shouldPause)
    return () => void this.#pauseSignals.delete(shouldPause)
  }

  isMeetingDetectionPollPaused(): boolean {
    // The signals are asked only while nothing is transcribed, and the first true settles it.
    return this.isLocalTranscriptionActive() || [...this.#pauseSignals].some((shouldPause) => shouldPause())
  }

  stop(): void {
    this.#idleListeners.clear()
    this.#pauseSignals.clear()
  }
}

export function startActivity(): LocalTranscriptionActivity {
  const activity = new LocalTranscriptionActivity()
  activity.registerMeetingDetectionPauseSignal(() => getRecordingState().kind === 'screen')
  return activity
}
