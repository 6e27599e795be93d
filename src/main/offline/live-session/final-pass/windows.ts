/** Finds the stretches of a live transcript that are worth decoding again. */
import { mapInSlices } from '@main/map-in-slices'
import { splitSentences } from '@main/offline/transcribe/auto/chunk-text'
import type { Seconds } from '@shared/time/durations'
import { sortedByStart, type TimeSpan } from '@shared/time/spans'
import { isPlaceholder, type PassSegment, widen } from './lines'
import { looksLikeRedecode, segmentLooksSeamed } from './seams'

export const MIN_GAP_SEC = 2
const SEAM_PAD_SEC = 0.5
export const WINDOW_JOIN_SEC = 1

export interface PassWindow extends TimeSpan {
  /** A merged window that holds any seam is a seam. */
  reason: 'gap' | 'seam'
}

export function findGapWindows(segments: PassSegment[], durationSec: Seconds): PassWindow[] {
  const spoken = sortedByStart(segments).filter((line) => line.text.trim() && !isPlaceholder(line))
  const gaps: PassWindow[] = []
  let covered = 0
  for (const { start, end } of [...spoken, { start: durationSec, end: durationSec }]) {
    if (start - covered >= MIN_GAP_SEC) gaps.push({ start: covered, end: start, reason: 'gap' })
    covered = Math.max(covered, end)
  }
  return gaps
}

export async function findSeamWindows(segments: PassSegment[]): Promise<PassWindow[]> {
  const lines = sortedByStart(segments).filter(({ text }) => text.trim())
  const seams: TimeSpan[] = []
  await mapInSlices([...lines.entries()], ([index, line]) => {
    const next = lines[index + 1]
    if (segmentLooksSeamed(line.text)) seams.push(line)
    if (next && repeatsAcrossLines(line, next)) seams.push({ start: line.start, end: next.end })
  })
  return seams.map((seam) => ({ ...widen(seam, SEAM_PAD_SEC), reason: 'seam' }))
}

export function mergeWindows(windows: PassWindow[]): PassWindow[] {
  const valid = windows.filter(({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start)
  const merged: PassWindow[] = []
  for (const window of sortedByStart(valid)) {
    const last = merged.at(-1)
    if (last && window.start <= last.end + WINDOW_JOIN_SEC) {
      last.end = Math.max(last.end, window.end)
      if (window.reason === 'seam') last.reason = 'seam'
    } else merged.push({ ...window })
  }
  return merged
}

function repeatsAcrossLines(line: PassSegment, next: PassSegment): boolean {
  if (next.start - line.end >= MIN_GAP_SEC) return false
  return looksLikeRedecode(splitSentences(line.text).at(-1) ?? '', splitSentences(next.text)[0] ?? '')
}
