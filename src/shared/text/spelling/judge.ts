/** Decides whether some words of a transcript are a term, written differently. */
import { isCommonWord } from './common-words'
import { editDistance, letters, vocabularySoundKey, wordsOf } from './sound'
import { isPackTerm, type SpellingTerm, spellingTermText } from './terms'

const CASE_MATCH_MIN_LETTERS = 3
const SOUND_MATCH_MAX_EDIT_SHARE = 0.3
const SOUND_MATCH_MIN_LETTERS = 7
/** A shorter term sounds like too many words, so it only corrects what is written as a name. */
export const NAME_SOUND_MATCH_MIN_LETTERS = 4
const NAME_SOUND_MATCH_MIN_KEY = 3
const NAME_SOUND_MATCH_MAX_EDITS = 1

const CAPITAL_RE = /\p{Lu}/u

/** A term or a stretch of the transcript, in the forms that are compared. */
interface Spelling {
  text: string
  words: string[]
  norm: string
  soundKey: string
}

export interface PreparedTerm extends Spelling {
  isPack: boolean
}

export interface Span extends Spelling {
  startsSentence: boolean
}

/** A confident match may be written into a transcript without asking. */
type Verdict = { confident: boolean } | null

export function spellingOf(text: string): Spelling {
  const norm = letters(text)
  return { text, words: wordsOf(text), norm, soundKey: vocabularySoundKey(norm) }
}

/** Longest first. */
export function prepareTerms(terms: SpellingTerm[]): PreparedTerm[] {
  return terms
    .map((term) => ({ ...spellingOf(spellingTermText(term)), isPack: isPackTerm(term) }))
    .filter(({ norm }) => norm.length >= CASE_MATCH_MIN_LETTERS)
    .sort((a, b) => b.norm.length - a.norm.length)
}

export function judge(span: Span, term: PreparedTerm): Verdict {
  if (span.text === term.text) return { confident: true }
  if (span.norm === term.norm) return judgeSameLetters(span, term)
  return span.soundKey === term.soundKey ? judgeSameSound(span, term) : null
}

function judgeSameLetters(span: Span, term: PreparedTerm): Verdict {
  // A term in lower case does not take the capital from the start of a sentence.
  if (span.text.toLowerCase() === term.text) return null
  if (term.isPack) {
    const isRegrouped = span.words.length !== term.words.length
    if (isRegrouped && !span.words.every(startsWithCapital)) return null
    if (span.words.length === 1 && !CAPITAL_RE.test(span.text)) return null
  }
  // "slack" and "air table" may well be meant as they stand.
  return { confident: !span.words.every((word) => isCommonWord(word.toLowerCase())) }
}

function judgeSameSound(span: Span, term: PreparedTerm): Verdict {
  if (span.words.length > 1 && span.words.some((word) => word.length < 3)) return null
  const isCommon = span.words.length === 1 && isCommonWord(span.norm)
  if (term.isPack && (isCommon || !CAPITAL_RE.test(span.text))) return null
  const edits = editDistance(span.norm, term.norm)

  if (term.norm.length >= SOUND_MATCH_MIN_LETTERS) {
    if (edits > term.norm.length * SOUND_MATCH_MAX_EDIT_SHARE) return null
    // "Vertex" need not be "Vertex AI".
    const addsWord = term.words.length > span.words.length
    return { confident: !term.isPack && !isCommon && !addsWord && writtenAsName(span) }
  }
  const isDistinct =
    term.norm.length >= NAME_SOUND_MATCH_MIN_LETTERS && term.soundKey.length >= NAME_SOUND_MATCH_MIN_KEY
  const isMatch = isDistinct && edits <= NAME_SOUND_MATCH_MAX_EDITS && !isCommon && writtenAsName(span)
  // Jones need not be Jonas.
  return isMatch ? { confident: false } : null
}

function writtenAsName(span: Span): boolean {
  return !span.startsSentence && startsWithCapital(span.text)
}

function startsWithCapital(text: string): boolean {
  return /^\p{Lu}/u.test(text)
}
