import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import type { Chapter } from '@shared/recordings/transcript'
import { type Milliseconds, SECOND, toMilliseconds } from '@shared/time/durations'

const LONG_PAUSE_MS = 4 * SECOND
/** From this length on, a paragraph ends with its sentence; without punctuation it ends at twice the length. */
const FULL_PARAGRAPH_CHARACTERS = 420
const SENTENCE_END = /[.!?…。！？؟]["”’')]?$/

export interface Paragraph {
  start: Milliseconds
  end: Milliseconds
  speaker: string | null
  text: string
  /** The indexes of the chapters that begin here. */
  opens: number[]
}

/** An engine's lines are a few seconds each. They read better joined for as long as one person speaks on. */
export function toParagraphs(segments: CloudTranscriptSegment[], chapters: Chapter[]): Paragraph[] {
  const paragraphs: Paragraph[] = []
  let nextChapter = 0
  for (const { start, end, speaker = null, text } of segments) {
    const line: Paragraph = { start, end, speaker, text: text.trim(), opens: [] }
    if (!line.text) continue
    while (toMilliseconds(chapters[nextChapter]?.start ?? Infinity) <= start) line.opens.push(nextChapter++)
    const last = paragraphs.at(-1)
    if (last && continues(last, line)) Object.assign(last, { end, text: `${last.text} ${line.text}` })
    else paragraphs.push(line)
  }
  return paragraphs
}

function continues(paragraph: Paragraph, line: Paragraph): boolean {
  if (line.opens.length > 0 || line.speaker !== paragraph.speaker) return false
  const room = SENTENCE_END.test(paragraph.text) ? FULL_PARAGRAPH_CHARACTERS : 2 * FULL_PARAGRAPH_CHARACTERS
  return line.start - paragraph.end < LONG_PAUSE_MS && paragraph.text.length < room
}
