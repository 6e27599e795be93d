/*
 * Asks the browser for a screen lock and asks again, after a short delay, when the browser takes
 * it away. What the caller wants is kept apart from what is held, because a request is still
 * pending while the recording may already end. releaseScreenWakeLock ends the cycle and clears
 * both.
 */
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Milliseconds } from '@shared/time/durations'

export const MAX_WAKE_LOCK_REACQUIRES = 5
const REACQUIRE_DELAY_MS = 100

interface WakeLockOwner {
  isRecording(): boolean
  elapsedMs(): Milliseconds
}

/** Keeps the screen on during a recording, because some systems suspend sound together with it. */
export class ScreenWakeLock {
  wakeLockReacquireAttempts = 0
  #held: WakeLockSentinel | null = null
  #isWanted = false
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly owner: WakeLockOwner,
    private readonly wakeLock: WakeLock = navigator.wakeLock,
  ) {}

  /** Never rejects. */
  async request(): Promise<void> {
    this.#isWanted = true
    try {
      const sentinel = await this.wakeLock.request('screen')
      // The release may have come while the request was pending. A lock that arrives after it is
      // given back at once.
      if (!this.#isWanted) return await sentinel.release()
      this.#held = sentinel
      sentinel.onrelease = () => this.#onReleasedByBrowser()
    } catch (error) {
      console.warn('[Recording] screen wake lock request failed:', error)
    }
  }

  releaseScreenWakeLock(): void {
    const held = this.#held
    clearTimeout(this.#timer)
    this.#isWanted = false
    this.#held = null
    this.wakeLockReacquireAttempts = 0
    if (!held) return
    // Detached first, so that our own release does not count as one by the browser and start a new
    // request.
    held.onrelease = null
    held.release().then(
      () => console.info('[Recording] screen wake lock released'),
      (error: unknown) => console.warn('[Recording] screen wake lock release failed:', error),
    )
  }

  #onReleasedByBrowser(): void {
    this.#held = null
    console.warn('[Recording] screen wake lock released by browser')
    recordingBreadcrumb('wakeLock: released by browser', { elapsedMs: this.owner.elapsedMs() })
    if (!this.owner.isRecording() || this.wakeLockReacquireAttempts >= MAX_WAKE_LOCK_REACQUIRES) return
    // A successful request does not set this back, so the limit of 5 holds until
    // releaseScreenWakeLock is called.
    this.wakeLockReacquireAttempts++
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.request(), REACQUIRE_DELAY_MS)
  }
}
