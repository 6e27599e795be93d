/** Finds the places in a text where one of the person's terms was meant but written differently. */
import { judge, type PreparedTerm, prepareTerms, type Span, spellingOf } from './judge'
import { editDistance, WORD_RE } from './sound'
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

interface Candidate {
  span: Span
  term: PreparedTerm
  edits: number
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
      const match = bestMatch(closestSpans(spansAt(text, words, index), termsFor), text, start)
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

/** Each term with the span that is closest to it: "Vertex" sounds like "Vertex AI" too, and would double the "AI". */
function closestSpans(spans: Span[], termsFor: (span: Span) => PreparedTerm[]): Candidate[] {
  const closest = new Map<PreparedTerm, Candidate>()
  for (const span of spans) {
    for (const term of termsFor(span)) {
      if (Math.abs(term.words.length - span.words.length) > 1) continue
      const edits = editDistance(span.norm, term.norm)
      if (edits < (closest.get(term)?.edits ?? Infinity)) closest.set(term, { span, term, edits })
    }
  }
  return [...closest.values()]
}

/** What is spelled as one term is not changed into another that sounds like it. Otherwise the longest term wins. */
function bestMatch(candidates: Candidate[], text: string, start: number) {
  const spelled = new Set(candidates.filter(({ edits }) => edits === 0).map(({ span }) => span))
  const isExact = ({ span, term }: Candidate) => Number(span.text === term.text)
  const ranked = candidates
    .filter(({ span, edits }) => edits === 0 || !spelled.has(span))
    .sort((a, b) => b.term.norm.length - a.term.norm.length || isExact(b) - isExact(a))
  for (const { span, term } of ranked) {
    if (term.text.length > span.text.length && standsAt(text, start, term)) return null
    const verdict = judge(span, term)
    if (verdict) return { original: span.text, term: term.text, ...verdict }
  }
  return null
}

/** A span holds no punctuation, so it is only a part of ".NET" or "Socket.IO" where they are written in full. */
function standsAt(text: string, firstWordStart: number, term: PreparedTerm): boolean {
  const start = firstWordStart - term.text.search(WORD_RE)
  return start >= 0 && text.slice(start, start + term.text.length).toLowerCase() === term.text.toLowerCase()
}
