/*
 * Detects a blocked event loop with a repeating timer: when the loop stalls, the next tick comes
 * late, and the gap between two ticks shows by how much. A gap above the threshold is logged, left
 * as a breadcrumb and passed to `onBlock`. The timer belongs to the module, so one watchdog runs
 * at a time.
 */
import { createLogger } from '@node/log'
import { SECOND } from '@shared/time/durations'
import { addBreadcrumb } from './breadcrumbs'

const log = createLogger('MainThreadWatchdog')

const DEFAULT_TICK_INTERVAL_MS = SECOND
const DEFAULT_BLOCK_THRESHOLD_MS = 5 * SECOND

interface WatchdogOptions {
  tickIntervalMs?: number
  blockThresholdMs?: number
  onBlock?(gapMs: number, wallClockGapMs: number): void
}

let timer: NodeJS.Timeout | null = null

/** Notices when the event loop stalled. It judges by the monotonic clock, so that a changed time of day is no stall. */
export function startMainThreadWatchdog({
  tickIntervalMs = DEFAULT_TICK_INTERVAL_MS,
  blockThresholdMs = DEFAULT_BLOCK_THRESHOLD_MS,
  onBlock,
}: WatchdogOptions = {}): () => void {
  // A second start changes nothing, and its caller gets a function that stops nothing.
  if (timer) return () => {}
  let last = readClocks()

  timer = setInterval(() => {
    const now = readClocks()
    // Includes the usual wait between ticks: with the defaults, a tick that comes 4500 ms late
    // gives 5500 and is reported.
    const gap = Math.round(now.monotonic - last.monotonic)
    const wallGap = now.wall - last.wall
    last = now
    if (gap <= blockThresholdMs) return

    const message = `event loop blocked for ${gap} ms`
    log.warn(`${message} (wall-clock ${wallGap} ms; threshold ${blockThresholdMs} ms)`)
    addBreadcrumb({
      category: 'main_thread_blocked',
      level: 'warning',
      message,
      data: {
        gap_ms: gap,
        wall_clock_gap_ms: wallGap,
        threshold_ms: blockThresholdMs,
        tick_interval_ms: tickIntervalMs,
      },
    })
    onBlock?.(gap, wallGap)
  }, tickIntervalMs).unref()
  return stopMainThreadWatchdog
}

function stopMainThreadWatchdog(): void {
  if (timer) clearInterval(timer)
  timer = null
}

function readClocks(): { monotonic: number; wall: number } {
  return { monotonic: performance.now(), wall: Date.now() }
}
