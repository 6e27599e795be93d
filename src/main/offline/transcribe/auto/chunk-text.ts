/** For a model that returns a chunk's text without times. */

import { countRepeats, isMostlyCjk, units } from '@node/speech/text-units'
import type { WhisperSegment } from '@node/speech/transcriber'
import type { Seconds } from '@shared/time/durations'
import { spreadTexts } from '@shared/time/spans'
import { keyWithMostSeconds } from './turns'

/**
 * A single word needs more repeats than a phrase, because people do repeat one: "No no no" is
 * normal speech, while "yeah" eight times in a row counts as a loop.
 */
const LOOP_REPEATS = { word: 8, phrase: 5 }
const LONGEST_LOOP_PHRASE = 10
const MAX_UNITS_PER_SEC = { cjk: 15, other: 8 }
const DENSITY_MIN_SPEECH_SEC = 2

/** A Latin mark ends a sentence only before a space: "3.5" is one word. */
const SENTENCE_END = /(?<=[.?!…؟۔]["'”’»)]*)\s+|(?<=[。？！।॥][」』”]*)(?![。？！।॥」』”])/u

/** `truncated` means that the model ran into its token limit. */
export function looksLikeLoop(text: string, speechSec: Seconds, truncated = false): boolean {
  if (truncated) return true
  const all = units(text)
  for (let length = 1; length <= LONGEST_LOOP_PHRASE; length++) {
    const needed = length === 1 ? LOOP_REPEATS.word : LOOP_REPEATS.phrase
    // Every unit is tried as a start, so a loop that follows a normal opening is found as well.
    if (all.some((_, start) => countRepeats(all, start, length) >= needed)) return true
  }
  const maxDensity = isMostlyCjk(all) ? MAX_UNITS_PER_SEC.cjk : MAX_UNITS_PER_SEC.other
  // Sixty words in 3 s make 20 a second, far over 8, so text that repeats nothing can count too.
  // Below 2 s the rate is not judged: one word in 0.1 s would already give 10.
  return speechSec >= DENSITY_MIN_SPEECH_SEC && all.length / speechSec > maxDensity
}

export function splitSentences(text: string): string[] {
  return text
    .split(SENTENCE_END)
    .map((sentence) => sentence.trim())
    .filter(Boolean)
}

export function segmentsFromChunkText(text: string, start: Seconds, end: Seconds): WhisperSegment[] {
  // Words are spread over the span of their own sentence, not over the chunk, so they stay inside
  // it.
  return spreadTexts(splitSentences(text), { start, end }).map((sentence) => ({
    ...sentence,
    words: spreadTexts(sentence.text.split(/\s+/), sentence),
  }))
}

export function majorityLanguage(entries: { language?: string | null; seconds: Seconds }[]): string | null {
  return keyWithMostSeconds(entries.map(({ language, seconds }) => [language, seconds]))
}
