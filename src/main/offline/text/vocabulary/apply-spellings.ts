import { setImmediate as nextTurn } from 'node:timers/promises'
import { createMatcher, type VocabularyMatch } from './matches'
import { PackTermCollector } from './pack-terms'
import type { SpellingTerm } from './terms'

/** An hour of speech takes some tenths of a second, which the main process must not spend in one piece. */
const SLICE_MS = 8

export interface SpelledText {
  text: string
  replaced: number
  /** The typed terms, and the pack words that the text mentions. */
  relevantTerms: string[]
}

/** Writes every match into the text, confident or not: this is for a model to read, not to be stored. */
export async function applyVocabularySpellings(text: string, terms: SpellingTerm[]): Promise<SpelledText> {
  if (terms.length === 0) return { text, replaced: 0, relevantTerms: [] }
  const findMatches = createMatcher(terms)
  const packTerms = new PackTermCollector(terms)
  const lines: string[] = []
  let replaced = 0
  let sliceEnd = 0
  for (const line of text.split('\n')) {
    if (performance.now() > sliceEnd) sliceEnd = await nextTurn().then(() => performance.now() + SLICE_MS)
    const matches = findMatches(line)
    lines.push(replaceMatches(line, matches))
    replaced += matches.length
    packTerms.add(line)
  }
  const typed = terms.filter((term) => typeof term === 'string')
  return { text: lines.join('\n'), replaced, relevantTerms: [...typed, ...packTerms.packTermsHeard()] }
}

function replaceMatches(text: string, matches: VocabularyMatch[]): string {
  const pieces = matches.map(({ start, term }, index) => text.slice(matches[index - 1]?.end ?? 0, start) + term)
  return pieces.join('') + text.slice(matches.at(-1)?.end ?? 0)
}
