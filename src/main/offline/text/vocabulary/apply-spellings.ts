import { mapInSlices } from '@main/map-in-slices'
import { createMatcher, type VocabularyMatch } from './matches'
import { PackTermCollector } from './pack-terms'
import type { SpellingTerm } from './terms'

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
  let replaced = 0
  const lines = await mapInSlices(text.split('\n'), (line) => {
    const matches = findMatches(line)
    replaced += matches.length
    packTerms.add(line)
    return replaceMatches(line, matches)
  })
  const typed = terms.filter((term) => typeof term === 'string')
  return { text: lines.join('\n'), replaced, relevantTerms: [...typed, ...packTerms.packTermsHeard()] }
}

function replaceMatches(text: string, matches: VocabularyMatch[]): string {
  const pieces = matches.map(({ start, term }, index) => text.slice(matches[index - 1]?.end ?? 0, start) + term)
  return pieces.join('') + text.slice(matches.at(-1)?.end ?? 0)
}
