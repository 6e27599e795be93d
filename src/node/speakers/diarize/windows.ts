/** A long recording is diarized in overlapping windows, which bounds the engine's memory and its quadratic clustering. */

import type { Seconds } from '@shared/time/durations'
import type { TimeSpan } from '@shared/time/spans'
import type { DiarizeWindow } from './protocol'

export const CHUNKED_DIARIZE_MIN_SEC = 900
const DIARIZE_CHUNK_SEC = 600
/** The engine listens to 10 s at a time, so each window has that much beyond the range that it owns. */
const DIARIZE_CHUNK_OVERLAP_SEC = 20

const DIARIZE_MAX_CONCURRENT_WINDOWS = 4
const DIARIZE_WINDOW_PROCESS_BYTES = 2 ** 30
const PROCESSORS_PER_WINDOW = 4

export interface WindowSettings {
  minChunkedSec?: Seconds
  chunkSec?: Seconds
  overlapSec?: Seconds
}

/** Windows of equal length, as near to `chunkSec` as the duration allows. */
export function planDiarizeWindows(durationSec: Seconds, settings: WindowSettings = {}): DiarizeWindow[] {
  const {
    minChunkedSec = CHUNKED_DIARIZE_MIN_SEC,
    chunkSec = DIARIZE_CHUNK_SEC,
    overlapSec = DIARIZE_CHUNK_OVERLAP_SEC,
  } = settings
  if (!(durationSec > minChunkedSec) || chunkSec <= overlapSec) {
    return [{ index: 0, startSec: 0, endSec: Math.max(0, durationSec) }]
  }
  const count = Math.max(1, Math.round((durationSec - overlapSec) / (chunkSec - overlapSec)))
  const step = (durationSec - overlapSec) / count
  return Array.from({ length: count }, (_, index) => ({
    index,
    startSec: index * step,
    endSec: index === count - 1 ? durationSec : (index + 1) * step + overlapSec,
  }))
}

/** Neighbours meet in the middle of their overlap, so that every instant belongs to one window. */
export function ownedRange(plan: readonly DiarizeWindow[], index: number): TimeSpan {
  const boundary = (before?: DiarizeWindow, after?: DiarizeWindow) =>
    before && after && (before.endSec + after.startSec) / 2
  return {
    start: boundary(plan[index - 1], plan[index]) ?? -Infinity,
    end: boundary(plan[index], plan[index + 1]) ?? Infinity,
  }
}

export function diarizeWindowConcurrency(processors: number, freeBytes: number): number {
  const byProcessors = Number.isFinite(processors) ? processors / PROCESSORS_PER_WINDOW : 1
  const byMemory = Number.isFinite(freeBytes) ? freeBytes / DIARIZE_WINDOW_PROCESS_BYTES : 0
  return Math.max(1, Math.floor(Math.min(DIARIZE_MAX_CONCURRENT_WINDOWS, byProcessors, byMemory)))
}
