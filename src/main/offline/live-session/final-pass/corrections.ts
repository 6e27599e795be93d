/** Puts what the person corrected during a recording into the lines of the final pass, which hears the old words again. */
import { units } from '@node/speech/text-units'
import { sortedByStart } from '@shared/time/spans'
import { indexLines, liesMostlyIn, normWords, type PassSegment, widen } from './lines'

export interface LiveLine extends PassSegment {
  /** What was heard, where the person has corrected the text. */
  recognizedText?: string
}

/** How far from a live line its words are looked for. */
const SEARCH_PAD_SEC = 3
/** How many words before and after a correction are compared. The nearest one counts this much, the farthest 1. */
const CONTEXT_WORDS = 8
/** Less than a word beside them, as the person may have removed a word that was heard twice. */
const SAME_WORD_SCORE = CONTEXT_WORDS / 2
/** The final pass may hear one word as a few. */
const MAX_HEARD_PER_WORD = 3

/** A word, or a character of a script without spaces, with all that follows it up to the next one. */
interface Piece {
  key: string
  text: string
}

interface HeardPiece extends Piece {
  line: PassSegment
}

interface Place {
  start: number
  end: number
  score: number
}

interface Change {
  /** What the person replaced, and with what. */
  words: string[]
  newWords: string[]
  /** The words before it, the nearest one first, and those after it. */
  before: string[]
  after: string[]
  newText: string
}

/** Only the corrected words are replaced, so that the lines keep their times. Both lists are in time order. */
export function restoreCorrections(lines: PassSegment[], live: readonly LiveLine[]): PassSegment[] {
  return live.reduce((restored, { recognizedText, ...line }, index) => {
    if (recognizedText === undefined) return restored
    const before = recognizedWords(live[index - 1]).toReversed()
    const after = recognizedWords(live[index + 1])
    return restoreLine(restored, line, piecesOf(recognizedText), { before, after })
  }, lines)
}

function restoreLine(
  lines: PassSegment[],
  line: PassSegment,
  recognized: Piece[],
  { before, after }: Pick<Change, 'before' | 'after'>,
): PassSegment[] {
  let restored = lines
  for (const change of findChanges(recognized, piecesOf(line.text))) {
    const near = indexLines(restored)(widen(line, SEARCH_PAD_SEC))
    const heard = near.flatMap((other) => piecesOf(other.text).map((piece) => ({ ...piece, line: other })))
    const around = { before: [...change.before, ...before], after: [...change.after, ...after] }
    const asHeardLive = findPlace(keysOf(heard), change.words, around)
    const asTyped = findPlace(keysOf(heard), change.newWords, around)
    // The pass may have heard by itself what the person typed.
    const place = asTyped.score >= asHeardLive.score ? asTyped : asHeardLive
    const isFound = place.end > place.start || change.newWords.length === 0
    if (place.score < CONTEXT_WORDS || !isFound) return replaceLines(lines, line)
    const texts = rewrite(heard, place, change.newText)
    restored = restored.flatMap((other) => {
      const text = texts.get(other)
      if (text === undefined) return other
      return text ? withText(other, text) : []
    })
  }
  return restored
}

/** Who spoke may be known already. */
function replaceLines(lines: PassSegment[], line: PassSegment): PassSegment[] {
  const speaker = line.speaker ?? lines.find((other) => liesMostlyIn(other, line))?.speaker
  return sortedByStart([...lines.filter((other) => !liesMostlyIn(other, line)), { ...line, speaker }])
}

/** Without the times of its words: the reader would show the old ones. */
function withText(line: PassSegment & { words?: unknown }, text: string): PassSegment {
  const { words: _, ...rest } = line
  return { ...rest, text }
}

function recognizedWords(line: LiveLine | undefined): string[] {
  return line ? normWords(line.recognizedText ?? line.text) : []
}

function piecesOf(text: string): Piece[] {
  const all = units(text)
  return all.map(({ key, start }, index) => ({ key, text: text.slice(index && start, all[index + 1]?.start) }))
}

/** Where words were only added, the word beside them counts as replaced, too. */
function findChanges(recognized: Piece[], typed: Piece[]): Change[] {
  const changes: Change[] = []
  const kept = [...commonPieces(recognized, typed), { old: recognized.length, new: typed.length }]
  let start = { old: 0, new: 0 }
  for (const end of kept) {
    const isAdded = end.old === start.old && end.new > start.new
    const [from, until] = isAdded ? (start.old > 0 ? [-1, 0] : [0, 1]) : [0, 0]
    if (end.old > start.old || isAdded) {
      const newPieces = typed.slice(start.new + from, end.new + until)
      changes.push({
        words: keysOf(recognized.slice(start.old + from, end.old + until)),
        newWords: keysOf(newPieces),
        // Those before it are corrected by then.
        before: keysOf(typed.slice(0, start.new + from)).toReversed(),
        after: keysOf(recognized.slice(end.old + until)),
        newText: newPieces.map(({ text }) => text).join(''),
      })
    }
    start = { old: end.old + 1, new: end.new + 1 }
  }
  return changes
}

/** The places of the longest list of pieces that both have in the same order. */
function commonPieces(a: Piece[], b: Piece[]): { old: number; new: number }[] {
  const isSame = (old: number, now: number) => a[old]?.text.trim() === b[now]?.text.trim()
  // How many the rests from there on have in common.
  const counts = Array.from({ length: a.length + 1 }, () => new Uint16Array(b.length + 1))
  const countFrom = (old: number, now: number) => counts[old]?.[now] ?? 0
  for (let old = a.length - 1; old >= 0; old--) {
    for (let now = b.length - 1; now >= 0; now--) {
      const count = isSame(old, now)
        ? countFrom(old + 1, now + 1) + 1
        : Math.max(countFrom(old + 1, now), countFrom(old, now + 1))
      counts[old]?.fill(count, now, now + 1)
    }
  }
  const common = []
  for (let old = 0, now = 0; old < a.length && now < b.length; ) {
    if (isSame(old, now)) common.push({ old: old++, new: now++ })
    else if (countFrom(old + 1, now) >= countFrom(old, now + 1)) old++
    else now++
  }
  return common
}

function keysOf(pieces: Piece[]): string[] {
  return pieces.map(({ key }) => key)
}

/** Returns the new texts of the lines in which something is replaced. */
function rewrite(heard: HeardPiece[], { start, end }: Place, newText: string): Map<PassSegment, string> {
  const replaced = heard.slice(start, end)
  const spaceAfter = /\s*$/.exec(replaced.at(-1)?.text ?? '')?.[0]
  const texts = new Map(replaced.map(({ line }) => [line, '']))
  heard.forEach(({ line, text }, index) => {
    const written = texts.get(line)
    if (written === undefined) return
    const isReplaced = start <= index && index < end
    const inPlace = index === start ? `${newText.trimEnd()}${spaceAfter}` : ''
    texts.set(line, written + (isReplaced ? inPlace : text))
  })
  return new Map([...texts].map(([line, text]) => [line, text.trim()]))
}

/** The stretch of `heard` that agrees best with `words` and those around them. It is empty where they were not heard. */
function findPlace(heard: string[], words: string[], { before, after }: Pick<Change, 'before' | 'after'>): Place {
  let best: Place = { start: 0, end: 0, score: 0 }
  for (let start = 0; start <= heard.length; start++) {
    const scoreBefore = agreement(before, (distance) => heard[start - 1 - distance])
    const last = Math.min(heard.length, start + words.length * MAX_HEARD_PER_WORD)
    for (let end = start; end <= last; end++) {
      const sameWords = words.filter((word, index) => start + index < end && word === heard[start + index]).length
      const scoreAfter = agreement(after, (distance) => heard[end + distance])
      const score = scoreBefore + scoreAfter + SAME_WORD_SCORE * sameWords - Math.abs(end - start - words.length)
      if (score > best.score) best = { start, end, score }
    }
  }
  return best
}

function agreement(words: string[], heardAt: (distance: number) => string | undefined): number {
  return words
    .slice(0, CONTEXT_WORDS)
    .reduce((score, word, distance) => score + (word === heardAt(distance) ? CONTEXT_WORDS - distance : 0), 0)
}
