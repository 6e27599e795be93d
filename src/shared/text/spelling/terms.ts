/** A term that the person typed, or a word of a term pack, which is matched more cautiously. */
export type SpellingTerm = string | { term: string; pack: true }

export function isPackTerm(term: SpellingTerm): term is Exclude<SpellingTerm, string> {
  return typeof term !== 'string'
}

export function spellingTermText(term: SpellingTerm): string {
  return isPackTerm(term) ? term.term : term
}

/** The typed terms come first, and their spelling wins over a pack's. */
export function combineSpellingTerms(typed: string[], packWords: string[]): SpellingTerm[] {
  const taken = new Set(typed.map((term) => term.toLowerCase()))
  const others = packWords.filter((word) => !taken.has(word.toLowerCase()))
  return [...typed, ...others.map((term) => ({ term, pack: true as const }))]
}
