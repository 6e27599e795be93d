/** What the person typed, and whether the text that a model made of it still covers all of it. */
import { mergeWriteUp } from '../summary/enhanced-notes'
import { ownNotesForSummary } from '../summary/write-up'
import { fold } from '../text/fold'
import { AI_END, AI_START, stripAiMarkers, stripAllAiBlocks } from './ai-markers'
import { leafBlocksOf, type NotesNode } from './document'
import { notesMarkdownOf } from './from-html'
import { readNotesMarkdown, writeNotesMarkdown } from './markdown'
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

/** The enhanced notes as they are now, without what a model wrote. */
export function ownPartOf(enhanced: string): string {
  // Read and written once more, since a list is left with an empty line where a block was.
  return writeNotesMarkdown(readNotesMarkdown(stripAllAiBlocks(enhanced), { keepEmptyLines: true }))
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
export function sameLine(a: string, b: string): boolean {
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
