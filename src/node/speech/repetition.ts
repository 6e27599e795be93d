/** Removes the loops that whisper falls into, and leaves the repeats that people really say. */
import { countRepeats, type TextUnit, units } from './text-units'

const MAX_CONSECUTIVE_REPEATS = 4

const TAIL_SCAN_LIMIT = 32
const LONGEST_LOOP_PHRASE = 10
/**
 * Eight or more of one word in a row shrink to three; seven are left as they are.
 */
const WORD_LOOP = { repeats: 8, kept: 3 }
const PHRASE_LOOP = { repeats: 5, kept: 2 }
const DUPLICATE_MIN_LENGTH = 60
const DUPLICATE_MAX_DISTANCE = 5

/** For finished text. Line breaks between sentences become spaces. */
export function collapseRepetitions(text: string): string {
  // Loops go first, so a sentence is measured and compared in its collapsed form.
  return collapseChunkDuplications(collapseLoops(text))
}

/** Drops a long sentence that was there a moment ago. */
function collapseChunkDuplications(text: string): string {
  const sentences = text.trim().split(/(?<=[.!?])\s+/)
  if (sentences.length < 2) return text
  const keptAt = new Map<string, number>()
  const kept = sentences.filter((sentence, index) => {
    if (sentence.length < DUPLICATE_MIN_LENGTH) return true
    const key = sentence.toLowerCase()
    // The distance runs from the last kept copy, since a dropped one is not recorded. Copies at 0,
    // 5 and 10 give keep, drop, keep: a sentence that returns for long is thinned out, not
    // removed.
    if (index - (keptAt.get(key) ?? -Infinity) <= DUPLICATE_MAX_DISTANCE) return false
    keptAt.set(key, index)
    return true
  })
  return kept.join(' ').replace(/\s+/g, ' ')
}

/** For live words: of a run of one word, which may have begun in `committed`, the excess is dropped. */
export function dropRunawayRepeats<Word extends { text: string }>(
  committed: Word[],
  candidates: Word[],
): { kept: Word[]; dropped: Word[] } {
  let run = { token: '', length: 0 }
  const isExcess = ({ text }: Word) => {
    const token = normaliseToken(text)
    // A token of punctuation alone is kept and neither lengthens nor breaks the run.
    if (!token) return false
    run = { token, length: token === run.token ? run.length + 1 : 1 }
    return run.length > MAX_CONSECUTIVE_REPEATS
  }
  // Only primes the run; the results are ignored. After a committed "no no no", the new words "no
  // no" bring the run to 4 and 5, so the first is kept and the second dropped.
  for (const word of committed.slice(-TAIL_SCAN_LIMIT)) isExcess(word)
  const kept: Word[] = []
  const dropped: Word[] = []
  for (const word of candidates) (isExcess(word) ? dropped : kept).push(word)
  return { kept, dropped }
}

function normaliseToken(text: string): string {
  return text.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]/gu, '')
}

/**
 * Copies the text in slices to keep its own spacing. For nine equal words, the slice ends after
 * the third, `copiedTo` jumps past the ninth, and the scan goes on from there.
 */
function collapseLoops(text: string): string {
  const all = units(text)
  const textIndexAfter = (unitCount: number) => all[unitCount - 1]?.end ?? text.length
  let result = ''
  let copiedTo = 0
  for (let start = 0; start < all.length; ) {
    const loop = findLoop(all, start)
    if (loop) {
      result += text.slice(copiedTo, textIndexAfter(start + loop.keptUnits))
      copiedTo = textIndexAfter(start + loop.allUnits)
    }
    start += loop?.allUnits ?? 1
  }
  return result + text.slice(copiedTo)
}

function findLoop(all: TextUnit[], start: number): { keptUnits: number; allUnits: number } | null {
  // Shorter phrases are tried first, so ten times "no" counts as a word loop and leaves three
  // words, not as five times "no no", which would leave four.
  for (let length = 1; length <= LONGEST_LOOP_PHRASE; length++) {
    const rule = length === 1 ? WORD_LOOP : PHRASE_LOOP
    const repeats = countRepeats(all, start, length)
    if (repeats >= rule.repeats) return { keptUnits: rule.kept * length, allUnits: repeats * length }
  }
  return null
}
