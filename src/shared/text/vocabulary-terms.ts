/** The personal dictionary: the words and names that transcription should know. */

export interface VocabularyLimits {
  maxTerms: number
  maxTermChars: number
}

export const DEFAULT_VOCABULARY_LIMITS: VocabularyLimits = { maxTerms: 200, maxTermChars: 60 }

/** Terms are compared without their case. */
export function termKey(term: string): string {
  return cleanTerm(term).toLocaleLowerCase()
}

export function cleanTerm(term: string): string {
  return term.trim().replace(/\s+/g, ' ')
}

/** Adds what fits and is new, and counts the rest as skipped. */
export function addTermPieces(
  terms: readonly string[],
  pieces: readonly string[],
  { maxTerms, maxTermChars }: VocabularyLimits,
): { terms: string[]; added: number; skipped: number } {
  const next = [...terms]
  const known = new Set(terms.map(termKey))
  const cleaned = pieces.map(cleanTerm).filter(Boolean)
  for (const term of cleaned) {
    if (term.length > maxTermChars || known.has(termKey(term)) || next.length >= maxTerms) continue
    known.add(termKey(term))
    next.push(term)
  }
  const added = next.length - terms.length
  return { terms: next, added, skipped: cleaned.length - added }
}

/** The first word of each pack, then the second of each, and so on, so that no pack crowds out another. */
export function interleavePackWords(packs: readonly (readonly string[])[]): string[] {
  const words = new Map<string, string>()
  const longest = packs.reduce((length, pack) => Math.max(length, pack.length), 0)
  for (let index = 0; index < longest; index++) {
    for (const pack of packs) {
      const word = cleanTerm(pack[index] ?? '')
      if (word && !words.has(termKey(word))) words.set(termKey(word), word)
    }
  }
  return [...words.values()]
}
