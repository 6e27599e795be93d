import { countTranscriptMatches, findRanges, type TextRange } from '../text/transcript-find'
import { spreadTexts } from '../time/spans'
import { placeWords } from './word-places'

interface Word {
  text: string
  start: number
  end: number
}

interface TextCorrection {
  find: string
  replace: string
  /** Counts the matches in all lines from 0, and names the only one to replace. */
  occurrence?: number
  /** How many there were for whoever named it. It may be another one by now when there are more or fewer. */
  matches?: number
}

/** A line as it was, and the text by which it is known since words in it were replaced. */
export interface ReplacedLine<LineWord extends Word = Word> {
  index: number
  text: string
  words?: LineWord[]
  replacedBy: string
}

/** What it takes to undo a correction. Of the summary, the lines are its first one and the rest. */
export interface ReplacedText<LineWord extends Word = Word> {
  lines: ReplacedLine<LineWord>[]
  summary: ReplacedLine[]
}

/** Returns unchanged lines as they are. */
export function replaceInLines<LineWord extends Word, Line extends { text: string; words?: LineWord[] }>(
  lines: readonly Line[],
  { find, replace, occurrence, matches }: TextCorrection,
): { lines: Line[]; replacements: number; replaced: ReplacedLine<LineWord>[] } {
  const texts = lines.map(({ text }) => text)
  if (matches !== undefined && matches !== countTranscriptMatches(texts, find)) {
    return { lines: [...lines], replacements: 0, replaced: [] }
  }
  let found = 0
  let replacements = 0
  const replaced: ReplacedLine<LineWord>[] = []
  const corrected = lines.map((line, index) => {
    const ranges = findRanges(line.text, find).filter(() => occurrence === undefined || occurrence === found++)
    replacements += ranges.length
    if (ranges.length === 0) return line
    const after = replaceInLine<LineWord, Line>(line, ranges, replace)
    replaced.push({ index, text: line.text, words: line.words, replacedBy: after.text })
    return after
  })
  return { lines: corrected, replacements, replaced }
}

/** Leaves a line as it is that has changed again. */
export function restoreLines<LineWord extends Word, Line extends { text: string; words?: LineWord[] }>(
  lines: readonly Line[],
  replaced: readonly ReplacedLine<LineWord>[],
): { lines: Line[]; restored: number } {
  const restored = [...lines]
  const unchanged = replaced.filter(({ index, replacedBy }) => lines[index]?.text === replacedBy)
  for (const { index, text, words } of unchanged) {
    const line = lines[index]
    if (line) restored[index] = { ...line, text, words }
  }
  return { lines: restored, restored: unchanged.length }
}

/**
 * The words that were corrected wherever they stood, between two versions of one transcript. Null when its lines are no
 * longer the same ones.
 */
export function findCorrections(before: readonly Word[], after: readonly Word[]): TextCorrection[] | null {
  const isSameLine = ({ start, end }: Word, index: number) => start === after[index]?.start && end === after[index]?.end
  if (before.length !== after.length || !before.every(isSameLine)) return null
  const text = after.map((line) => line.text).join('\n')
  const changes = before.flatMap((line, index) => changedWords(line.text, after[index]?.text ?? ''))
  const corrections = new Map(changes.map((change) => [change.find.toLowerCase(), change]))
  return [...corrections.values()].filter(({ find }) => findRanges(text, find).length === 0)
}

function changedWords(before: string, after: string): TextCorrection[] {
  if (before === after) return []
  const [old = [], now = []] = [before, after].map((text) => text.match(/[\p{L}\p{M}\p{N}'’-]+/gu) ?? [])
  const first = old.findIndex((word, index) => word !== now[index])
  const fromEnd = old.toReversed().findIndex((word, index) => word !== now[now.length - 1 - index])
  if (first < 0 || fromEnd < 0) return []
  // As many words as before: each stands for itself.
  if (old.length === now.length) {
    return old.flatMap((find, index) => (find === now[index] ? [] : { find, replace: now[index] ?? '' }))
  }
  const [find, replace] = [old, now].map((words) => words.slice(first, words.length - fromEnd).join(' '))
  return find && replace ? [{ find, replace }] : []
}

/**
 * Puts other words into a line. Its timed words follow: as many new ones keep the times of the old ones, otherwise they
 * share them. Words that do not spell their line are left out, so that nobody reads the old ones.
 */
function replaceInLine<LineWord extends Word, Line extends { text: string; words?: LineWord[] }>(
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
