import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { MINUTE, type Milliseconds, SECOND, toMilliseconds } from '@shared/time/durations'
import { type CoverageMapService, MIN_COVERAGE_TURNS } from './service'

const LIVE_AI_CHECK_EVERY_MS = 5 * SECOND
/** Whatever the cadence: before that there is little but greetings. */
const FIRST_RUN_AT_MS = MINUTE

/** Says when a scan is due. It counts recorded time, so a paused meeting is not scanned again and again. */
export class LiveAiClock {
  #lastRunAtMs: Milliseconds | null = null
  #deferredUntil: number | null = null

  isLiveAiRunDue(now: number, durationMs: Milliseconds, cadenceMs: Milliseconds): boolean {
    if (this.#deferredUntil !== null) return now >= this.#deferredUntil
    return durationMs >= (this.#lastRunAtMs === null ? FIRST_RUN_AT_MS : this.#lastRunAtMs + cadenceMs)
  }

  markLiveAiRun(durationMs: Milliseconds): void {
    this.#lastRunAtMs = durationMs
    this.#deferredUntil = null
  }

  /** The run that was skipped is due at that time, and none before it. */
  deferLiveAiRunUntil(time: number): void {
    this.#deferredUntil = time
  }
}

/** Returns the function that stops the polling. A scan that still runs goes on. */
export function startCoveragePolling(
  service: CoverageMapService,
  clock: LiveAiClock,
  cadenceMs: Milliseconds,
): () => void {
  function tick() {
    if (service.skippedUntil > Date.now()) clock.deferLiveAiRunUntil(service.skippedUntil)
    const { duration, transcriptTurns } = useMeetingStore.getState()
    const durationMs = toMilliseconds(duration)
    if (!clock.isLiveAiRunDue(Date.now(), durationMs, cadenceMs) || transcriptTurns.length < MIN_COVERAGE_TURNS) return
    clock.markLiveAiRun(durationMs)
    console.info('[CoverageMap] Scheduled scan firing')
    void service.pollNow()
  }

  console.info(`[CoverageMap] Polling started: every ${cadenceMs}ms when due`)
  const timer = setInterval(tick, LIVE_AI_CHECK_EVERY_MS)
  tick()
  return () => {
    console.info('[CoverageMap] Polling teardown')
    clearInterval(timer)
  }
}
