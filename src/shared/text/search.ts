/** What the searches over texts on this computer share. */
import { foldAccents } from './fold'

/** Few, so that the match is seen where only the beginning fits. */
const EXCERPT_BEFORE = 24
const EXCERPT_AFTER = 100
/** Quotation marks. Hebrew has them inside words, too. */
const AROUND_WORDS = /(?<!\S)["“”„«»「」『』]+|["“”„«»「」『』]+(?!\S)/g

/** In lower case and without accents. Every character keeps its place, so a match in it is a match in the text. */
export function foldForSearch(text: string): string {
  return text.replace(/\P{ASCII}/gu, foldCharacter).toLowerCase()
}

/** The words that a text must hold, each folded as the text is. */
export function searchTerms(query: string): string[] {
  return [...new Set(typedWords(query).map(foldForSearch))]
}

/** For a full-text index, which folds them itself: it keeps the accents of all letters but Latin ones. */
export function typedWords(query: string): string[] {
  return query.normalize('NFC').replace(AROUND_WORDS, ' ').split(/\s+/).filter(Boolean)
}

/** What a typed word may be the beginning of in an index: an Arabic noun is one word with its article. */
export function indexedBeginnings(word: string): string[] {
  return /^\p{Script=Arabic}/u.test(word) && !word.startsWith('ال') ? [word, `ال${word}`] : [word]
}

/** The whole words around a match, on one line. */
export function excerptAround(text: string, match: { start: number; end: number }): string {
  const line = text.replace(/\s/g, ' ')
  let start = Math.max(0, match.start - EXCERPT_BEFORE)
  let end = Math.min(line.length, match.end + EXCERPT_AFTER)
  if (start > 0) {
    const blank = line.indexOf(' ', start)
    if (blank !== -1 && blank < match.start) start = blank + 1
  }
  if (end < line.length) {
    const blank = line.lastIndexOf(' ', end)
    if (blank >= match.end) end = blank
  }
  const words = line.slice(start, end).replace(/ +/g, ' ').trim()
  return `${start > 0 ? '...' : ''}${words}${end < line.length ? '...' : ''}`
}

/** The words around the term that comes first. `folded` is the text as `foldForSearch` gives it. */
export function excerptOf(text: string, terms: readonly string[], folded = foldForSearch(text)): string {
  const [first = { start: 0, end: 0 }] = terms
    .map((term) => ({ start: findWord(folded, term), end: findWord(folded, term) + term.length }))
    .filter(({ start }) => start >= 0)
    .sort((a, b) => a.start - b.start)
  return excerptAround(text, first)
}

/** At the beginning of a word if there is one, as the index found it: "art" stands in "start" too. */
export function findWord(text: string, word: string): number {
  let place = text.indexOf(word)
  while (place > 0 && /[\p{L}\p{N}]/u.test(text.charAt(place - 1))) {
    const next = text.indexOf(word, place + 1)
    if (next === -1) return text.indexOf(word)
    place = next
  }
  return place
}

/** A letter that would fold into several characters stays as it is. Many keyboards have no Turkish "ı". */
function foldCharacter(character: string): string {
  if (character === 'ı') return 'i'
  const folded = foldAccents(character)
  return folded.length === character.length ? folded : character
}
