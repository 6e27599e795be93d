/** What the person typed, and whether the text that a model made of it still covers all of it. */
import { keyOf, mergeWriteUp } from '../summary/enhanced-notes'
import { ownNotesForSummary } from '../summary/write-up'
import { fold } from '../text/fold'
import { AI_END, AI_START, stripAiMarkers, stripAllAiBlocks } from './ai-markers'
import { leafBlocksOf, type NotesNode } from './document'
import { notesMarkdownOf } from './from-html'
import { readNotesMarkdown } from './markdown'
import { TIMESTAMP } from './timestamps'

/** A line of which a model changed no more than this still counts as there. */
const SAME_LINE_SHARE = 0.8
const SHORTEST_SIMILAR_LINE = 8

/** Neither a list item nor a heading. */
const PARAGRAPH = String.raw`(?![ \t]*(?:[-*+]|\d+[.)]|#+)\s)[ \t]*\S`
/** Where an addition meets a paragraph of the notes. Without an empty line between them, the two would become one. */
const JOINTS = new RegExp(`(?<=\n)(?=${AI_START}\n${PARAGRAPH})|(?<=${AI_END}\n)(?=${PARAGRAPH})`, 'g')

/** Without what a model wrote, and without pictures. */
export function ownNotesText(notes: string | null | undefined): string {
  return ownNotesForSummary(notesMarkdownOf(notes ?? '').replaceAll('\r\n', '\n'))
}

/** The notes with the lines that the person has since written, or made their own, in the enhanced notes. */
export function withLinesOfEnhancedNotes(notes: string, enhanced: string | null | undefined): string {
  const written = stripAllAiBlocks(enhanced ?? '')
  return written.trim() ? stripAiMarkers(mergeWriteUp(notes, written).replace(JOINTS, '\n')) : notes
}

/**
 * The same for enhanced notes that are newer than `notes`: a line that the person has changed there takes the place of
 * the one that it was.
 */
export function withEditsOfEnhancedNotes(notes: string, enhanced: string): string {
  const own = notes.split('\n')
  const written = stripAllAiBlocks(enhanced).split('\n')
  // Lines without words are of no interest.
  const keysOf = (lines: string[]) => new Set(['', ...lines.map(keyOf)])
  const [ownKeys, writtenKeys] = [keysOf(own), keysOf(written)]
  const newLines = new Set(written.filter((line) => !ownKeys.has(keyOf(line))))
  const edited = own.map((line) => {
    const newLine = writtenKeys.has(keyOf(line)) ? undefined : [...newLines].find((other) => isVersionOf(line, other))
    if (newLine === undefined) return line
    newLines.delete(newLine)
    return newLine
  })
  return withLinesOfEnhancedNotes(edited.join('\n'), enhanced)
}

/** They begin and end alike, which makes up at least half of the shorter one. */
function isVersionOf(line: string, edited: string): boolean {
  const [a, b] = [keyOf(line), keyOf(edited)]
  const shorter = Math.min(a.length, b.length)
  let start = 0
  while (start < shorter && a[start] === b[start]) start++
  let end = 0
  while (end < shorter - start && a.at(-1 - end) === b.at(-1 - end)) end++
  return start + end >= shorter / 2
}

export function hasOwnNotes(notes: string | null | undefined): boolean {
  return ownNotesText(notes) !== ''
}

/** True when the person's notes have a line or a heading that the write-up lacks. What it adds is no matter. */
export function writeUpIsStale(notes: string | null | undefined, writeUp: string | null | undefined): boolean {
  if (!writeUp?.trim()) return hasOwnNotes(notes)
  const own = readLines(ownNotesText(notes))
  const written = readLines(notesMarkdownOf(writeUp))
  return (
    own.headings.some((heading) => !written.headings.includes(heading)) ||
    own.lines.some((line) => !written.lines.some((other) => sameLine(line, other)))
  )
}

/** Both as `readLines` gives them. */
function sameLine(a: string, b: string): boolean {
  if (a === b) return a !== ''
  const [shorter, longer] = a.length <= b.length ? [a, b] : [b, a]
  const isLongEnough = shorter.length >= Math.max(SHORTEST_SIMILAR_LINE, longer.length * SAME_LINE_SHARE)
  return isLongEnough && longer.includes(shorter)
}

/** Only letters and digits, in lower case. */
function readLines(markdown: string) {
  const blocks = leafBlocksOf(readNotesMarkdown(markdown))
  const textsOf = (isHeading: boolean) =>
    blocks
      .filter(({ type }) => (type === 'heading') === isHeading)
      .flatMap((block) => textOf(block).replace(TIMESTAMP, '').split('\n'))
      .map(fold)
      .filter(Boolean)
  return { headings: textsOf(true), lines: textsOf(false) }
}

function textOf({ content = [] }: NotesNode): string {
  return content.map(({ type, text = '' }) => (type === 'hardBreak' ? '\n' : text)).join('')
}
