/** Finds the places in a text where one of the person's terms was meant but written differently. */
import { judge, type PreparedTerm, prepareTerms, type Span, spellingOf } from './judge'
import { WORD_RE } from './sound'
import type { SpellingTerm } from './terms'

export const MAX_SPAN_WORDS = 3

/** What stands before the first word of a sentence, of a line, or after a speaker's name. */
const SENTENCE_BREAK_RE = /[.!?…:\n。！？]/

export interface VocabularyMatch {
  start: number
  end: number
  original: string
  term: string
  confident: boolean
}

interface Word {
  start: number
  end: number
  /** What stands between the word before and this one. */
  gap: string
}

/** Prepares the terms once, and returns `findVocabularyMatches` for any number of texts. */
export function createMatcher(terms: SpellingTerm[]): (text: string) => VocabularyMatch[] {
  const prepared = prepareTerms(terms)
  const firstLetters = new Set(prepared.map(({ norm }) => norm[0]))
  // Every match has the first letter and the sound key of its term.
  const byKey = new Map<string, PreparedTerm[]>()
  for (const term of prepared) byKey.set(term.soundKey, [...(byKey.get(term.soundKey) ?? []), term])
  const termsFor = (span: Span) => byKey.get(span.soundKey)?.filter(({ norm }) => norm[0] === span.norm[0]) ?? []

  return function findVocabularyMatches(text) {
    const words = locateWords(text)
    const matches: VocabularyMatch[] = []
    let consumedTo = 0
    for (const [index, { start }] of words.entries()) {
      if (start < consumedTo || !firstLetters.has(text[start]?.toLowerCase()[0])) continue
      const match = bestMatch(spansAt(text, words, index), termsFor)
      if (!match) continue
      consumedTo = start + match.original.length
      if (match.original !== match.term) matches.push({ start, end: consumedTo, ...match })
    }
    return matches
  }
}

function locateWords(text: string): Word[] {
  const words: Word[] = []
  for (const { 0: word, index: start } of text.matchAll(WORD_RE)) {
    words.push({ start, end: start + word.length, gap: text.slice(words.at(-1)?.end ?? 0, start) })
  }
  return words
}

/** One, two and three words, as far as only spaces and hyphens part them. */
function spansAt(text: string, words: Word[], index: number): Span[] {
  const run = words.slice(index, index + MAX_SPAN_WORDS)
  const breakAt = run.findIndex(({ gap }, position) => position > 0 && !/^[ -]+$/.test(gap))
  const startsSentence = index === 0 || SENTENCE_BREAK_RE.test(run[0]?.gap ?? '')
  return run
    .slice(0, breakAt < 0 ? undefined : breakAt)
    .map(({ end }) => ({ ...spellingOf(text.slice(run[0]?.start, end)), startsSentence }))
}

/** What is spelled as one term is not changed into another that sounds like it. Otherwise the longest term wins. */
function bestMatch(spans: Span[], termsFor: (span: Span) => PreparedTerm[]) {
  const matches = spans.flatMap((span) => {
    const terms = termsFor(span).filter((term) => Math.abs(term.words.length - span.words.length) <= 1)
    const exact = terms.find((term) => term.text === span.text)
    return (exact ? [exact] : terms).flatMap((term) => {
      const verdict = judge(span, term)
      return verdict ? { span, term, verdict } : []
    })
  })
  const [best] = matches.sort((a, b) => b.term.norm.length - a.term.norm.length)
  return best && { original: best.span.text, term: best.term.text, ...best.verdict }
}
