import { findRanges, type TextRange } from '../text/transcript-find'
import { spreadTexts } from '../time/spans'
import { placeWords } from './word-places'

interface Word {
  text: string
  start: number
  end: number
}

export interface TextCorrection {
  find: string
  replace: string
  /** Counts the matches in all lines from 0, and names the only one to replace. */
  occurrence?: number
}

/** Returns unchanged lines as they are. */
export function replaceInLines<LineWord extends Word, Line extends { text: string; words?: LineWord[] }>(
  lines: readonly Line[],
  { find, replace, occurrence }: TextCorrection,
): { lines: Line[]; replacements: number } {
  let found = 0
  let replacements = 0
  const corrected = lines.map((line) => {
    const ranges = findRanges(line.text, find).filter(() => occurrence === undefined || occurrence === found++)
    replacements += ranges.length
    return ranges.length > 0 ? replaceInLine<LineWord, Line>(line, ranges, replace) : line
  })
  return { lines: corrected, replacements }
}

/**
 * Puts other words into a line. Its timed words follow: as many new ones keep the times of the old ones, otherwise they
 * share them. Words that do not spell their line are left out, so that nobody reads the old ones.
 */
export function replaceInLine<LineWord extends Word, Line extends { text: string; words?: LineWord[] }>(
  line: Line,
  ranges: readonly TextRange[],
  replacement: string,
): Line {
  let { text, words } = line
  // Backwards, so that the earlier places stay valid.
  for (const { start, end } of ranges.toReversed()) {
    words = words?.length ? replaceInWords(text, words, { start, end }, replacement) : words
    const after = text.slice(end)
    // Words that go take the blank behind them along.
    text = text.slice(0, start) + replacement + (replacement ? after : after.trimStart())
  }
  return { ...line, text, words }
}

function replaceInWords<LineWord extends Word>(
  text: string,
  words: LineWord[],
  { start, end }: TextRange,
  replacement: string,
): LineWord[] | undefined {
  const places = placeWords(text, words)
  if (!places) return undefined
  const first = places.findIndex((place) => place.end > start)
  const last = places.findLastIndex((place) => place.start < end)
  const spelled = text.slice(places[first]?.start, start) + replacement + text.slice(end, places[last]?.end)
  const between = words.some((word, index) => index > 0 && word.text.startsWith(' ')) ? ' ' : ''
  return [...words.slice(0, first), ...spell(spelled, words.slice(first, last + 1), between), ...words.slice(last + 1)]
}

/** Engines give words with or without the blank before them: `between` is what the line has. */
function spell<LineWord extends Word>(text: string, heard: LineWord[], between: string): LineWord[] {
  const [first] = heard
  if (!first) return []
  const blank = /^\s*/.exec(first.text)?.[0] ?? ''
  const spelled = text.split(/\s+/).filter(Boolean)
  const texts = spelled.map((each, index) => (index === 0 ? blank : between) + each)
  if (texts.length === heard.length) return heard.map((word, index) => ({ ...word, text: texts[index] ?? '' }))
  const span = { start: first.start, end: heard.at(-1)?.end ?? first.end }
  return spreadTexts(texts, span).map((word) => ({ ...first, ...word }))
}
