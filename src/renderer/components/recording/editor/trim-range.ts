import type { TrimRange } from '@renderer/lib/recording/screen-recording-store'
import type { Seconds } from '@shared/time/durations'

const SHORTEST: Seconds = 1

/** A player that has not read its file yet reports no usable length. */
export function usableDuration(duration: Seconds): Seconds {
  return Number.isFinite(duration) && duration > 0 ? duration : 0
}

/** Moves one end of what is kept, which stays at least a second long. Null: nothing is cut off. */
export function moveTrimEnd(
  range: TrimRange | null,
  moved: 'start' | 'end',
  time: Seconds,
  duration: Seconds,
): TrimRange | null {
  const { start, end } = range ?? { start: 0, end: duration }
  const next =
    moved === 'start'
      ? { start: Math.max(0, Math.min(time, end - SHORTEST)), end }
      : { start, end: Math.min(duration, Math.max(time, start + SHORTEST)) }
  return next.start <= 0 && next.end >= duration ? null : next
}
