import { delay } from './delay'
import type { Milliseconds } from './durations'

/**
 * Runs `work` at once, and then at most once in each interval, and never before its last run has ended. The last call
 * always gets a run.
 */
export function throttle(work: () => unknown, intervalMs: Milliseconds): () => void {
  let isResting = false
  let isWanted = false
  async function run() {
    isResting = true
    isWanted = false
    await Promise.allSettled([work(), delay(intervalMs)])
    isResting = false
    if (isWanted) void run()
  }
  return () => {
    if (isResting) isWanted = true
    else void run()
  }
}
