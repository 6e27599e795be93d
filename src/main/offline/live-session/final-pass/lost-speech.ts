/** A pass sometimes skips speech that the live decodes heard. Such stretches get a second decode. */
import { mapInSlices } from '@main/map-in-slices'
import type { Seconds } from '@shared/time/durations'
import { lengthOf, overlapOf, type TimeSpan } from '@shared/time/spans'
import { joinWindow } from './joins'
import {
  indexLines,
  isPlaceholder,
  liesMostlyIn,
  normaliseSegments,
  normWords,
  type PassSegment,
  widen,
  withoutSpeaker,
  wordsOf,
} from './lines'
import type { DecodedWindow } from './merge'
import { MIN_GAP_SEC } from './windows'

const HEARD_ENOUGH_SHARE = 0.5

/** How far from a live line its words are looked for. */
const SEARCH_PAD_SEC = 1.5
/** Below this share of a live line's words, the pass has not heard the line. */
const KEPT_SHARE = 0.4
/** Fewer words than this are more likely a fault of the live text. */
const MIN_LOST_WORDS = 6
const SPARSE_MIN_SEC = 5
const SPARSE_WORDS_PER_SEC = 0.5

interface LostStretch {
  window: TimeSpan
  words: string[]
  live: PassSegment[]
}

export async function findLostStretches(
  live: PassSegment[],
  pass: PassSegment[],
  durationSec: Seconds,
): Promise<LostStretch[]> {
  const passLinesAt = indexLines(normaliseSegments(pass, durationSec))
  const judged = await mapInSlices(normaliseSegments(live, durationSec), (line) => {
    const words = normWords(line.text)
    const heard = wordsOf(passLinesAt(widen(line, SEARCH_PAD_SEC)))
    return { line, words, isLost: sharedInOrder(words, heard) < KEPT_SHARE && !isPlaceholder(line) }
  })
  const stretches: LostStretch[] = []
  let open: LostStretch | null = null
  for (const { line, words, isLost } of judged) {
    if (!isLost) open = null
    else if (open && line.start - open.window.end < MIN_GAP_SEC) {
      open.window.end = Math.max(open.window.end, line.end)
      open.words.push(...words)
      open.live.push(line)
    } else {
      open = { window: { start: line.start, end: line.end }, words, live: [line] }
      stretches.push(open)
    }
  }
  // Where the pass has about as many words, it has corrected the live text and lost nothing.
  return stretches.filter(
    ({ window, words }) =>
      words.length >= MIN_LOST_WORDS &&
      lengthOf(window) > 0 &&
      countWordsIn(window, passLinesAt(window)) < words.length * HEARD_ENOUGH_SHARE,
  )
}

/** Takes the second decode of each stretch when it heard enough, else the live lines. */
export function repairLostSpeech(result: PassSegment[], runs: (LostStretch & DecodedWindow)[], durationSec: Seconds) {
  const merged = normaliseSegments(result, durationSec)
  const mergedLinesAt = indexLines(merged)
  const kept = new Set(merged)
  const keptLive = new Set<PassSegment>()
  let heard = 0
  for (const { window, words, live, lines } of runs) {
    const again = joinWindow(lines ?? [], window, mergedLinesAt).heard
    const isHeard = wordsOf(again).length >= Math.max(1, words.length * HEARD_ENOUGH_SHARE)
    for (const line of mergedLinesAt(window)) {
      const isReplaced = isHeard
        ? live.some(({ start, text }) => start === line.start && text === line.text)
        : live.some((liveLine) => liesMostlyIn(line, liveLine)) || (isSparse(line) && overlapOf(line, window) > 0)
      if (isReplaced) kept.delete(line)
    }
    if (isHeard) {
      heard++
      for (const line of again) kept.add(line)
    } else for (const line of live) keptLive.add(line)
  }
  const segments = normaliseSegments([...kept, ...[...keptLive].map(withoutSpeaker)], durationSec)
  return { segments, keptLive: keptLive.size, heard }
}

/** The share of `a` that `b` has in the same order: their longest common subsequence over the length of `a`. */
function sharedInOrder(a: string[], b: string[]): number {
  if (a.length === 0) return 1
  let previous = new Uint32Array(b.length + 1)
  for (const word of a) {
    const row = new Uint32Array(b.length + 1)
    for (let index = 0; index < b.length; index++) {
      const withoutMatch = Math.max(row[index] ?? 0, previous[index + 1] ?? 0)
      row[index + 1] = word === b[index] ? (previous[index] ?? 0) + 1 : withoutMatch
    }
    previous = row
  }
  return (previous[b.length] ?? 0) / a.length
}

/** Far too few words for its length: what whisper writes for a stretch that it skipped. */
function isSparse(line: PassSegment): boolean {
  return lengthOf(line) >= SPARSE_MIN_SEC && normWords(line.text).length < lengthOf(line) * SPARSE_WORDS_PER_SEC
}

/** A line's words count as spread evenly over it. */
function countWordsIn(window: TimeSpan, lines: PassSegment[]): number {
  const shareOf = (line: PassSegment) => (lengthOf(line) > 0 ? overlapOf(line, window) / lengthOf(line) : 1)
  return lines.reduce((count, line) => count + normWords(line.text).length * shareOf(line), 0)
}
