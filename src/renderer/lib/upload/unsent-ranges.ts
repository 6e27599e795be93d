/** The stretches of a live recording that never reached the relay. The cloud transcribes them after the save. */

import type { Milliseconds } from '@shared/time/durations'

export const MAX_UNSENT_RANGES = 50
export const UNSENT_MERGE_GAP_MS = 500
const MAX_SESSIONS = 20
const BYTES_PER_MS = 32

export interface UnsentRangeMs {
  startMs: Milliseconds
  endMs: Milliseconds
}

/** Offsets in the recording's PCM. */
export interface ByteRange {
  start: number
  end: number
}

/** In order, close ones joined. Beyond the limit the smallest gaps are closed, so that no stretch is left out. */
export function toUnsentRanges(byteRanges: readonly ByteRange[]): UnsentRangeMs[] {
  const ranges = byteRanges
    .filter(({ start, end }) => end > start)
    .map(({ start, end }) => ({ startMs: Math.floor(start / BYTES_PER_MS), endMs: Math.ceil(end / BYTES_PER_MS) }))
    .sort((a, b) => a.startMs - b.startMs)
  const merged = joinRanges(ranges, (gap) => gap <= UNSENT_MERGE_GAP_MS)

  const surplus = merged.length - MAX_UNSENT_RANGES
  if (surplus <= 0) return merged
  const gaps = merged.slice(1).map((range, index) => ({ range, gap: range.startMs - (merged[index]?.endMs ?? 0) }))
  const closest = gaps.sort((a, b) => a.gap - b.gap).slice(0, surplus)
  return joinRanges(merged, (_, next) => closest.some(({ range }) => range === next))
}

function joinRanges(
  sorted: UnsentRangeMs[],
  joinsPrevious: (gap: Milliseconds, range: UnsentRangeMs) => boolean,
): UnsentRangeMs[] {
  const joined: UnsentRangeMs[] = []
  for (const range of sorted) {
    const last = joined.at(-1)
    if (last && joinsPrevious(range.startMs - last.endMs, range)) last.endMs = Math.max(last.endMs, range.endMs)
    else joined.push({ ...range })
  }
  return joined
}

/** Oldest first. */
const reports = new Map<string, UnsentRangeMs[]>()

/** Keeps a stopped recording's ranges until its save has confirmed the ids. */
export function storeLiveUnsentRanges(sessionId: string, ranges: UnsentRangeMs[]): void {
  reports.delete(sessionId)
  if (ranges.length > 0) reports.set(sessionId, ranges)
  for (const oldest of [...reports.keys()].slice(0, -MAX_SESSIONS)) reports.delete(oldest)
}

/** For a finalize request whose body is JSON. */
export function getLiveUnsentRanges(sessionId: string): UnsentRangeMs[] | undefined {
  return reports.get(sessionId)
}

export function appendLiveUnsentRanges(form: FormData, sessionId: string): void {
  const ranges = reports.get(sessionId)
  if (ranges) form.append('liveUnsentRanges', JSON.stringify(ranges))
}

export function forgetLiveUnsentRanges(sessionId: string): void {
  reports.delete(sessionId)
}
