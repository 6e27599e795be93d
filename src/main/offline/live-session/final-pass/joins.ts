/**
 * A window begins and ends in the middle of speech, where live word times are rough: its first word may stand in the
 * live text too, or have lost its first half. So it is decoded with some sound on both sides, and the words heard there
 * say where it joins the lines beside it.
 */
import { units } from '@node/speech/text-units'
import type { Seconds } from '@shared/time/durations'
import { clampTo, lengthOf, middleOf, type TimeSpan } from '@shared/time/spans'
import { isPlaceholder, liesMostlyIn, type PassSegment, widen } from './lines'

/** How much sound on each side of a window is decoded with it. */
export const JOIN_CONTEXT_SEC: Seconds = 2
const COMPARED_WORDS = 12
/** Where two texts join: a word in common counts 1, and these count against it. */
const EXTRA_WORD_COST = 0.5
const MISPLACED_SECOND_COST = 0.5
/** A word this close to the window rather belongs to it. */
const EDGE_SLACK_SEC: Seconds = 0.5
/** How far a word's estimated time can be off. */
const MAX_DRIFT_SEC: Seconds = 4
/** A shorter piece begins or ends too many other words. */
const MIN_PIECE_LENGTH = 3

interface LineWord {
  key: string
  line: PassSegment
  /** Its place in the text of the line. */
  start: number
  end: number
  /** Words count as spread evenly over their line. */
  at: Seconds
}

interface JoinedWindow {
  /** What was heard, without the words that the lines beside it have. */
  heard: PassSegment[]
  /** The new texts of lines beside it that lose half a word, since all of it was heard. */
  mended: Map<PassSegment, string>
}

/** `linesAt` finds the lines of the transcript so far. Those that lie mostly in the window are about to go. */
export function joinWindow(
  decoded: PassSegment[],
  window: TimeSpan,
  linesAt: (span: TimeSpan) => PassSegment[],
): JoinedWindow {
  const around = linesAt(widen(window, JOIN_CONTEXT_SEC))
  const beside = around.filter((line) => !liesMostlyIn(line, window) && !isPlaceholder(line))
  const isBefore = (line: PassSegment) => middleOf(line) < middleOf(window)
  const before = wordsIn(beside.filter(isBefore)).slice(-COMPARED_WORDS)
  const after = wordsIn(beside.filter((line) => !isBefore(line))).slice(0, COMPARED_WORDS)
  const lines = decoded.filter(({ start, end }) => start < window.end && end > window.start)
  const isInside = ({ start, end }: PassSegment) =>
    start > window.start + JOIN_CONTEXT_SEC && end < window.end - JOIN_CONTEXT_SEC
  const wordsOfLines = lines.map((line) => (isInside(line) ? [] : wordsIn([line])))
  const words = wordsOfLines.flat()
  const first = findJoin(before, words, window.start)
  const last = findJoin(mirror(after), mirror(words), -window.end)

  let index = 0
  const heard = lines.flatMap((line, at) => {
    if (isInside(line)) return line
    const own = wordsOfLines[at] ?? []
    const text = cutText(line.text, own, first.count - index, words.length - last.count - index)
    index += own.length
    return text ? { ...line, start: clampTo(window, line.start), end: clampTo(window, line.end), text } : []
  })
  const mended = new Map<PassSegment, string>()
  const [lastBefore, firstAfter] = [before.at(-1), after[0]]
  // When the lines after it have all the rest, no word is left that could be the whole of a half.
  const isWordLeft = first.count + last.count < words.length
  if (first.isCut && isWordLeft && lastBefore) {
    const { line, start } = lastBefore
    mended.set(line, line.text.slice(0, start).trimEnd())
  }
  if (last.isCut && isWordLeft && firstAfter) {
    const { line, end } = firstAfter
    mended.set(line, line.text.slice(end).trimStart())
  }
  return { heard, mended }
}

/**
 * How many of the heard words `live` has already, which ends where the window begins at `edge`. `isCut` when the last
 * live word is only the beginning of the next one heard. Without a word in common, the engine has skipped the sound
 * before the window: it often does with half a sentence.
 */
function findJoin(live: LineWord[], heard: LineWord[], edge: Seconds): { count: number; isCut: boolean } {
  const lastKey = live.at(-1)?.key ?? ''
  const isPiece = ({ key }: LineWord) =>
    lastKey.length >= MIN_PIECE_LENGTH && key !== lastKey && key.startsWith(lastKey)
  // The best alignment of live words, up to each of them, with the heard words so far.
  let scores = live.map(() => 0)
  let misplacedSec = 0
  let best = { count: 0, score: 0 }
  for (const [index, word] of heard.entries()) {
    if (word.at > edge + MAX_DRIFT_SEC) break
    const previous = scores
    scores = []
    for (const [at, { key }] of live.entries()) {
      const isSame = key === word.key || (at === live.length - 1 && isPiece(word))
      const matched = isSame ? (previous[at - 1] ?? 0) + 1 : 0
      const extra = Math.max(previous[at] ?? 0, scores[at - 1] ?? 0) - EXTRA_WORD_COST
      scores.push(Math.max(0, extra, matched))
    }
    misplacedSec += word.at - edge + EDGE_SLACK_SEC
    const inCommon = scores.at(-1) ?? 0
    const score = inCommon - misplacedSec * MISPLACED_SECOND_COST
    if (inCommon > 0 && score > best.score) best = { count: index + 1, score }
  }
  const next = heard[best.count - 1]
  return next && isPiece(next) ? { count: best.count - 1, isCut: true } : { count: best.count, isCut: false }
}

function wordsIn(lines: PassSegment[]): LineWord[] {
  return lines.flatMap((line) =>
    units(line.text).map((unit) => {
      const place = (unit.start + unit.end) / 2 / line.text.length
      return { ...unit, line, at: line.start + lengthOf(line) * place }
    }),
  )
}

/** Turns time and spelling round, so that the end of a window is its beginning. */
function mirror(words: LineWord[]): LineWord[] {
  return words.toReversed().map((word) => ({ ...word, key: [...word.key].reverse().join(''), at: -word.at }))
}

/** The text of some words of a line, with the punctuation around them. */
function cutText(text: string, words: LineWord[], from: number, to: number): string {
  const first = words[Math.max(0, from)]
  if (!first || to <= Math.max(0, from)) return ''
  return text.slice(from > 0 ? first.start : 0, words[to]?.start).trim()
}
