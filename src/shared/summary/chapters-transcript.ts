/** The transcript as the model reads it for chapters: short lines, each with its time. */
import type { Chapter, TranscriptSegment } from '../recordings/transcript'
import { clockText, hourClock } from '../time/clock'
import type { Seconds } from '../time/durations'
import { collapseSpaces } from './answer-text'
import { cleanHeadline, parseLocalChapters } from './chapters-answer'
import { knownSpeakerOf, withSpeaker } from './transcript-text'

const MAX_LINE_SPAN_SECONDS = 20
const MAX_LINE_CHARS = 400
const HEADLINE_WORDS = 6
const MAX_HEADLINE_CHARS = 60
const MAX_SUMMARY_CHARS = 240
const SHORT_RECORDING_SECONDS = 180

/**
 * `lineStarts` holds one time for each line of `text`, in the same order. The chapters in an
 * answer are moved to these times.
 */
export interface ChaptersTranscript {
  text: string
  lineStarts: Seconds[]
  durationSec: Seconds
  /** The text without times and speakers. */
  words: string
}

interface Line {
  start: Seconds
  speaker?: string
  text: string
}

/** Null when nothing was said. */
export function chaptersTranscript(
  segments: TranscriptSegment[],
  durationSeconds: Seconds = 0,
): ChaptersTranscript | null {
  const lines: Line[] = []
  let start = 0
  let durationSec = finiteOr(durationSeconds, 0)
  for (const segment of segments) {
    const text = collapseSpaces(segment.text)
    if (!text) continue
    // A segment without a usable start takes that of the segment before it, or 0 at the beginning.
    start = finiteOr(segment.start, start)
    // The duration grows when a segment reaches past it, so that no chapter in the spoken part is
    // refused as too late.
    durationSec = Math.max(durationSec, start, finiteOr(segment.end, start))
    const next = { start, speaker: knownSpeakerOf(segment), text }
    const line = lines.at(-1)
    // The joined line keeps its first start and is changed in place.
    if (line && continues(line, next)) line.text += ` ${text}`
    else lines.push(next)
  }
  if (lines.length === 0) return null

  // Decided once for the whole transcript, so that all its lines show their times in the same
  // form.
  const withHours = durationSec >= 3600
  return {
    text: lines
      .map((line) => `[${formatChapterClock(line.start, withHours)}] ${withSpeaker(line.speaker, line.text)}`)
      .join('\n'),
    lineStarts: lines.map((line) => line.start),
    durationSec,
    words: lines.map((line) => line.text).join(' '),
  }
}

function formatChapterClock(time: Seconds, withHours: boolean): string {
  return withHours ? hourClock(time) : clockText(time)
}

/** A short recording that the model found no chapters in is one chapter. `subject` gives its headline. */
export function chaptersOfAnswer(answer: string, transcript: ChaptersTranscript, subject?: string): Chapter[] {
  const chapters = parseLocalChapters(answer, transcript.lineStarts, transcript.durationSec)
  if (chapters.length > 0 || transcript.durationSec >= SHORT_RECORDING_SECONDS) return chapters
  const whole = wholeRecordingChapter(transcript, subject)
  return whole ? [whole] : []
}

function wholeRecordingChapter({ words, durationSec }: ChaptersTranscript, subject = ''): Chapter | null {
  const [firstSentence = ''] = words.split(/(?<=[.!?。！？])\s/)
  const firstWords = firstSentence.split(' ').slice(0, HEADLINE_WORDS).join(' ')
  // A subject that is empty after cleaning gives way to the first words, at most six of the first
  // sentence.
  const headline = cleanHeadline(subject) || cleanHeadline(clip(firstWords, MAX_HEADLINE_CHARS))
  // The end falls back to 1, so that a recording without a known duration doesn't give a chapter
  // of no length. Words that leave no headline, such as bare full stops, give null.
  return headline ? { start: 0, end: durationSec || 1, headline, summary: clip(words, MAX_SUMMARY_CHARS) } : null
}

/**
 * The span runs from start to start: on a line that began at 0, a segment at 19 joins and one at
 * 20 opens a new line. The 1 counts the space between them. A single segment above the character
 * limit is not split.
 */
function continues(line: Line, next: Line): boolean {
  return (
    line.speaker === next.speaker &&
    next.start - line.start < MAX_LINE_SPAN_SECONDS &&
    line.text.length + 1 + next.text.length <= MAX_LINE_CHARS
  )
}

function clip(text: string, maxChars: number): string {
  // Spreading counts whole code points, so that an emoji is not cut in half. The ellipsis takes
  // one of the `maxChars` places.
  const characters = [...text]
  return characters.length <= maxChars
    ? text
    : `${characters
        .slice(0, maxChars - 1)
        .join('')
        .trimEnd()}…`
}

function finiteOr(value: number, fallback: number): number {
  return Number.isFinite(value) ? value : fallback
}
