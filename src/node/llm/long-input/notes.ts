/** The notes that stand in for a transcript too long to read at once, and the prompts that ask for them. */
import { hourClock } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'

/** A run of neighbouring parts, numbered from 1. */
export interface Span {
  first: number
  last: number
  partCount: number
  start?: Seconds
  /**
   * `PartReader` sets this to the start time of the part's last unit, not to the moment it ends.
   */
  end?: Seconds
}

export interface NotesBlock {
  span: Span
  notes: string
}

/**
 * Expects the spans in order: 1 to 3 and 4 to 5 give 1 to 5. A part without notes between them is
 * covered too.
 */
export function joinSpans(earlier: Span, later: Span): Span {
  return { ...earlier, last: later.last, end: later.end }
}

/**
 * `measureFit` counts this with an empty text to learn what the wording costs, so longer wording
 * leaves less room for the transcript.
 */
export function partPrompt(span: Span, text: string): string {
  return `Below is part ${span.first} of ${span.partCount}${timeRange(span)} of a meeting transcript.
Write concise notes on it as bullet points, in the language of the transcript: topics, decisions, action items with their owners and dates, names, figures and open questions. Keep time stamps. Add nothing.

${text}

NOTES:`
}

export function mergePrompt(blocks: NotesBlock[]): string {
  return `Below are notes on consecutive parts of one meeting.
Combine them into one shorter list of bullet points, in their order and language. Keep every decision, action item, name and figure. Add nothing.

${renderBlocks(blocks)}

NOTES:`
}

/**
 * Takes the number of parts read, which merging does not change, not the number of blocks left.
 */
export function notesPreamble(partCount: number): string {
  return `NOTE: This meeting was too long to read in one pass, so it was read in ${partCount} parts, in order, and the notes below were written from each part. They stand in for the transcript: base every section on them, and cover the whole meeting from the first part to the last.`
}

export function renderBlocks(blocks: NotesBlock[]): string {
  // The headings take tokens too, so `PartReader` counts blocks as rendered here.
  return blocks.map(({ span, notes }) => `### ${label(span)}\n${notes}`).join('\n\n')
}

function label(span: Span): string {
  const parts = span.first === span.last ? `Part ${span.first}` : `Parts ${span.first} to ${span.last}`
  return `${parts} of ${span.partCount}${timeRange(span)}`
}

function timeRange({ start, end }: Span): string {
  // Compares with `undefined` because 0 is a valid start, that of the first part.
  return start === undefined || end === undefined ? '' : ` (${hourClock(start)} to ${hourClock(end)})`
}
