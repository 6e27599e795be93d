import { firstIndex } from '@shared/binary-search'
import type { TranscriptCheck } from '@shared/recordings/transcript'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { type TimeSpan, totalLength } from '@shared/time/spans'
import type { PassSegment } from './lines'
import type { PassSpeed } from './speed'
import { findGapWindows, findSeamWindows, mergeWindows, type PassWindow, WINDOW_JOIN_SEC } from './windows'

/** The check may take this much of the meeting's length. */
const BUDGET_SHARE = 1 / 3

export interface PlanInput {
  durationSec: Seconds
  segments: PassSegment[]
  speed: PassSpeed
  forceFull?: boolean
}

export interface PassPlan {
  mode: TranscriptCheck['mode']
  windows: PassWindow[]
  predictedMs: Milliseconds
  fullPassMs: Milliseconds
}

/** The whole recording if that fits the budget. Else every gap, and as many seams as fit. */
export async function planFinalPass({ durationSec, segments, speed, forceFull }: PlanInput): Promise<PassPlan> {
  const duration = Math.max(0, durationSec)
  const full: PassWindow[] = duration > 0 ? [{ start: 0, end: duration, reason: 'gap' }] : []
  const fullPassMs = predictMs(full, speed)
  const budgetMs = duration * SECOND * BUDGET_SHARE
  if (full.length > 0 && (forceFull || fullPassMs <= budgetMs)) {
    return { mode: 'full', windows: full, predictedMs: fullPassMs, fullPassMs }
  }

  const windows = mergeWindows(findGapWindows(segments, duration))
  let predictedMs = predictMs(windows, speed)
  for (const seam of await findSeamWindows(segments)) {
    const from = firstIndex(windows, ({ end }) => end + WINDOW_JOIN_SEC >= seam.start)
    const to = firstIndex(windows, ({ start }) => start > seam.end + WINDOW_JOIN_SEC)
    const touched = windows.slice(from, to)
    const joined = mergeWindows([...touched, seam])
    const withSeamMs = predictedMs - predictMs(touched, speed) + predictMs(joined, speed)
    if (withSeamMs > budgetMs) continue
    windows.splice(from, touched.length, ...joined)
    predictedMs = withSeamMs
  }
  return { mode: 'gaps', windows, predictedMs: predictMs(windows, speed), fullPassMs }
}

export function predictMs(windows: TimeSpan[], { audioSecPerSec, overheadMs }: PassSpeed): Milliseconds {
  return Math.round(windows.length * overheadMs + (totalLength(windows) / audioSecPerSec) * SECOND)
}
