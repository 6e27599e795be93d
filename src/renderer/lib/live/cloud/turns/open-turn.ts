import type { TurnWord } from '@shared/cloud/relay'
import { separatorBetween } from '@shared/text/transcript-find'
import type { Milliseconds } from '@shared/time/durations'

/** Each message rewrites the turn from its own first word on. Several words can share a start. */
export function mergeTurnWords(known: Set<TurnWord>, words: readonly TurnWord[]): void {
  const first = Math.min(...words.map(({ start }) => start).filter(Number.isFinite))
  for (const word of known) if (word.end > first || word.start >= first) known.delete(word)
  for (const word of words) known.add(word)
}

/** Cuts off the words from that time on. */
export function cutOpenTurn(
  transcript: string,
  words: readonly TurnWord[],
  endMs: Milliseconds,
): { transcript: string; words: TurnWord[] } {
  const kept = words.filter(({ start }) => start < endMs)
  const rest = words.slice(kept.length).reduceRight((text, word) => {
    const place = text.lastIndexOf(word.text)
    return place < 0 ? text : text.slice(0, place).trimEnd()
  }, transcript)
  return { transcript: words.length > 0 && kept.length === 0 ? '' : rest, words: kept }
}

/** `words` are sorted by start. A word that is both in the transcript and still moving is shown once, as moving. */
export function splitOpenTurn(
  transcript: string,
  words: readonly TurnWord[],
): { finalText: string; unfinalText: string } {
  const finalWords = words.filter((word) => word.word_is_final)
  const accumulated = finalWords.map(({ text }) => text).join(' ')
  const settled = transcript.length > accumulated.length ? transcript : accumulated
  const lastFinalStart = finalWords.at(-1)?.start ?? Number.NEGATIVE_INFINITY
  const moving = words.filter((word) => !word.word_is_final && word.start > lastFinalStart).map(({ text }) => text)
  const unfinalText = moving.reduce((text, word) => text + separatorBetween(text, word) + word, '')

  // In Chinese no space parts the settled words from the moving ones.
  const before = settled.endsWith(unfinalText) ? settled.slice(0, settled.length - unfinalText.length) : ''
  if (before && !separatorBetween(before, unfinalText)) return { finalText: before, unfinalText }

  const settledWords = settled.trim().split(/\s+/)
  const overlap = countOverlap(settledWords.map(comparable), moving.map(comparable))
  return { finalText: overlap > 0 ? settledWords.slice(0, -overlap).join(' ') : settled, unfinalText }
}

/** How many words at the end of `before` also begin `after`. */
function countOverlap(before: string[], after: string[]): number {
  for (let count = Math.min(before.length, after.length); count > 0; count--) {
    if (before.slice(-count).every((word, index) => word === after[index])) return count
  }
  return 0
}

function comparable(word: string): string {
  return word.toLowerCase().replaceAll(/[^\p{L}\p{M}\p{N}']/gu, '')
}
