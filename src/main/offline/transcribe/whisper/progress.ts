import type { Milliseconds } from '@shared/time/durations'

const MIN_INTERVAL_MS = 100
const ESTIMATE_INTERVAL_MS = 500

/** Takes the share of some work that is done, from 0 to 1. */
export type ReportProgress = (share: number) => void

/** Passes on whole percents that only rise, at most ten a second. The last one, 100, is never held back. */
export function throttleProgress(onProgress?: (percent: number) => void): ReportProgress {
  let last = { percent: -1, at: -Infinity }
  return function maybeEmit(share) {
    const percent = Math.floor(share * 100)
    if (!(percent > last.percent) || (percent < 100 && performance.now() - last.at < MIN_INTERVAL_MS)) return
    last = { percent, at: performance.now() }
    try {
      onProgress?.(percent)
    } catch {
      // A listener's fault must not cost the transcript.
    }
  }
}

/** For a step that takes the whole from `from` to `to`. */
export function progressStep(report: ReportProgress, from: number, to: number): ReportProgress {
  return (share) => report(from + (to - from) * Math.min(1, share))
}

/** For work that says nothing until it ends: half is reported at the expected time, then ever less, and never all. */
export async function withEstimatedProgress<Result>(
  report: ReportProgress,
  expectedMs: Milliseconds,
  work: () => Promise<Result>,
): Promise<Result> {
  let elapsedMs = 0
  const timer = setInterval(() => {
    elapsedMs += ESTIMATE_INTERVAL_MS
    report(elapsedMs / (elapsedMs + expectedMs))
  }, ESTIMATE_INTERVAL_MS)
  try {
    return await work()
  } finally {
    clearInterval(timer)
  }
}
