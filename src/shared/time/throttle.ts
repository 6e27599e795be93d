import type { Milliseconds } from './durations'

/** Runs `work` at once, and then at most once in each interval. The last call always gets a run. */
export function throttle(work: () => void, intervalMs: Milliseconds): () => void {
  let nextRun = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const run = () => {
    timer = undefined
    nextRun = performance.now() + intervalMs
    work()
  }
  return () => {
    const waitMs = nextRun - performance.now()
    if (waitMs <= 0 && !timer) run()
    else timer ??= setTimeout(run, waitMs)
  }
}
