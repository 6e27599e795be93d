/** Spelling in words that have times: what is changed keeps its place in the sound. */
import { createMatcher } from './matches'
import type { SpellingTerm } from './terms'

export interface TimedWord {
  text: string
  end: number
}

/** Returns a function that writes the certain matches into the words of one line. */
export function createSpeller(terms: SpellingTerm[]): <Word extends TimedWord>(words: Word[]) => Word[] {
  const findMatches = createMatcher(terms)
  return (words) => {
    // Not every engine puts the space before a word into it.
    const spaced = words.map((word) => ({ ...word, text: ` ${word.text.trimStart()}` }))
    const matches = findMatches(spaced.map(({ text }) => text).join('')).filter(({ confident }) => confident)
    if (matches.length === 0) return words
    // Backwards, so that the earlier offsets stay valid.
    return matches
      .toReversed()
      .reduce((spelled, { start, end, term }) => replaceInWords(spelled, start, end, term), spaced)
  }
}

/** `start` and `end` count the characters of the words, laid end to end. */
export function replaceInWords<Word extends TimedWord>(
  words: Word[],
  start: number,
  end: number,
  term: string,
): Word[] {
  const result: Word[] = []
  let first: Word | undefined
  let wordEnd = 0
  for (const word of words) {
    const wordStart = wordEnd
    wordEnd += word.text.length
    const after = word.text.slice(end - wordStart)
    if (wordEnd <= start || wordStart >= end) result.push(word)
    else if (!first) {
      first = { ...word, text: word.text.slice(0, start - wordStart) + term + after }
      result.push(first)
    } else if (after.trim()) result.push({ ...word, text: after })
    else Object.assign(first, { text: first.text + after, end: word.end })
  }
  return result
}
