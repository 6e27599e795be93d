/** How words are found in a transcript. The page that counts and the service that replaces share these rules. */

import { escapePattern } from './escape-pattern'
import { UNSPACED } from './unspaced'

/** Chinese and Japanese signs such as ？ are wide, and have their blank in themselves. */
const NO_BOUNDARY_CHAR_RE = new RegExp(`[${UNSPACED}\\uff01-\\uff0f\\uff1a-\\uff20]`, 'u')
const WORD_CHAR = `(?![${UNSPACED}])[\\p{L}\\p{M}\\p{N}_]`
const STARTS_WITH_WORD_CHAR = new RegExp(`^${WORD_CHAR}`, 'u')

export interface TextRange {
  start: number
  end: number
}

/** Finds whole words, in any case and with any white space between them. Null when there is nothing to find. */
export function buildFindRegex(find: string): RegExp | null {
  const text = find.trim()
  if (!text) return null
  const pieces = text.split(/\s+/).map(escapePattern)
  const before = isWordChar(text) ? `(?<!${WORD_CHAR})` : ''
  const after = isWordChar([...text].at(-1)) ? `(?!${WORD_CHAR})` : ''
  return new RegExp(before + pieces.join('\\s+') + after, 'giu')
}

export function findRanges(text: string, find: string): TextRange[] {
  const pattern = buildFindRegex(find)
  return pattern ? rangesOf(text, pattern) : []
}

/** Each text is counted by itself: no match runs from one line into the next. */
export function countTranscriptMatches(texts: readonly string[], find: string): number {
  const pattern = buildFindRegex(find)
  return pattern ? texts.reduce((count, text) => count + rangesOf(text, pattern).length, 0) : 0
}

export function countMatchesIn(text: string, find: string): number {
  return countTranscriptMatches([text], find)
}

/**
 * Which of all matches holds this place. The units are the pieces that the page shows, in order: words or lines.
 * A selection may begin on the blank before a word.
 */
export function occurrenceAt(units: readonly string[], unitIndex: number, offset: number, find: string): number | null {
  const unit = units[unitIndex]
  if (unit === undefined) return null
  let text = ''
  let last = ''
  let place = 0
  units.forEach((next, index) => {
    text += separatorBetween(last, next)
    if (index === unitIndex) place = text.length + Math.min(Math.max(offset, 0), unit.length)
    text += next
    // Not the whole text so far, which would be copied for every word.
    last = next || last
  })
  const matches = findRanges(text, find)
  const holding = matches.findIndex(({ start, end }) => start <= place && place < end)
  const occurrence = holding >= 0 ? holding : matches.findIndex(({ start }) => start === place || start === place + 1)
  return occurrence >= 0 ? occurrence : null
}

/** What stands between two pieces of a text: a blank, unless both are of a script that has none. */
export function separatorBetween(before: string, after: string): '' | ' ' {
  if (!before || !after) return ''
  return NO_BOUNDARY_CHAR_RE.test(lastCharacter(before)) && NO_BOUNDARY_CHAR_RE.test([...after.slice(0, 2)][0] ?? '')
    ? ''
    : ' '
}

function rangesOf(text: string, pattern: RegExp): TextRange[] {
  return Array.from(text.matchAll(pattern), ({ 0: match, index }) => ({ start: index, end: index + match.length }))
}

function isWordChar(text = ''): boolean {
  return STARTS_WITH_WORD_CHAR.test(text)
}

function lastCharacter(text: string): string {
  return [...text.slice(-2)].at(-1) ?? ''
}
