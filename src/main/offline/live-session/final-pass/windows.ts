/** Finds the stretches of a live transcript that are worth decoding again. */
import { mapInSlices } from '@main/map-in-slices'
import { splitSentences } from '@main/offline/transcribe/auto/chunk-text'
import type { Seconds } from '@shared/time/durations'
import { sortedByStart, type TimeSpan } from '@shared/time/spans'
import { JOIN_CONTEXT_SEC } from './joins'
import { isPlaceholder, normWords, type PassSegment, widen } from './lines'

export const MIN_GAP_SEC = 2
const SEAM_PAD_SEC = 0.5
/**
 * Windows whose context would overlap are one. Otherwise both decodes hear the same words of a line between them, and
 * where the live text has that line wrong, nothing tells which of them to leave out.
 */
export const WINDOW_JOIN_SEC = 2 * JOIN_CONTEXT_SEC

export interface PassWindow extends TimeSpan {
  /** A merged window that holds any seam is a seam. */
  reason: 'gap' | 'seam'
}

const STOP_IN_MID_SENTENCE = /\.\s+\p{Ll}/u
const BARE_PUNCTUATION = /(?:^|\s)[.,…]+(?:\s|$)/
const COMPARED_EDGE_WORDS = 3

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

/** Recognises the traces that two overlapping live decodes leave where they were joined. */
export function segmentLooksSeamed(text: string): boolean {
  if (STOP_IN_MID_SENTENCE.test(text) || BARE_PUNCTUATION.test(text)) return true
  const all = splitSentences(text)
  return all.slice(1).some((sentence, index) => looksLikeRedecode(all[index] ?? '', sentence))
}

function looksLikeRedecode(first: string, second: string): boolean {
  const [before, after] = [normWords(first), normWords(second)]
  if (before.length === 0 || after.length === 0) return false
  if (isSubsequence(before, after) || isSubsequence(after, before)) return true
  return before.slice(-COMPARED_EDGE_WORDS).join(' ') === after.slice(0, COMPARED_EDGE_WORDS).join(' ')
}

function isSubsequence(words: string[], of: string[]): boolean {
  let found = 0
  for (const word of of) if (word === words[found]) found++
  return found === words.length
}
