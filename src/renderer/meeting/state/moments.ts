/** What a screenshot or a marked moment writes into the notes: its time, and what was being said. */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { type NotesNode, paragraph } from '@shared/notes/document'
import { writeNotesMarkdown } from '@shared/notes/markdown'
import { isUntranscribedMarker } from '@shared/recordings/untranscribed-marker'
import { collapseSpaces } from '@shared/summary/answer-text'
import { momentStamp } from '@shared/time/clock'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import { isLiveMeetingStatus, type TranscriptTurn } from './meeting-state'
import { useMeetingStore } from './meeting-store'
import { getMeetingNotes } from './notes'
import { resolveTurnDisplayName } from './turn-names'

const QUOTE_LOOKBACK_MS = 20 * SECOND
const QUOTE_FALLBACK_MS = MINUTE

/** People press the key as a sentence begins. */
const QUOTE_LEAD_MS = 500
const QUOTE_LENGTH = 240

/** Null when nothing was said around then. `speakerOf` may return an empty name. */
export function quoteForMoment<Turn extends Pick<TranscriptTurn, 'text' | 'startMs'>>(
  turns: readonly Turn[],
  atMs: Milliseconds,
  speakerOf: (turn: Turn) => string | null | undefined,
): string | null {
  // A stretch whose words are still to come has nothing to quote.
  const said = turns.filter(
    ({ text, startMs }) => text.trim() && !isUntranscribedMarker(text) && startMs <= atMs + QUOTE_LEAD_MS,
  )
  const within = (span: Milliseconds) => said.filter(({ startMs }) => atMs - startMs <= span)
  const recent = within(QUOTE_LOOKBACK_MS).slice(-2)
  const quoted = recent.length > 0 ? recent : within(QUOTE_FALLBACK_MS).slice(-1)
  return clip(quoted.map((turn) => quoteLine(speakerOf(turn), turn.text)).join(' ')) || null
}

/** Ends with an empty paragraph, so that typing goes on below the moment. */
export function momentNodes(
  atMs: Milliseconds,
  quote: string | null,
  image?: { src: string; title?: string },
): NotesNode[] {
  const pictures: NotesNode[] = image ? [{ type: 'image', attrs: image }] : []
  return [momentLine(atMs, quote), ...pictures, paragraph()]
}

/** What was being said then in the running meeting. */
export function quoteAt(atMs: Milliseconds): string | null {
  const { transcriptTurns, speakerNames } = useMeetingStore.getState()
  return quoteForMoment(transcriptTurns, atMs, (turn) => resolveTurnDisplayName(turn, speakerNames))
}

/** The lines of the marks that are not in the notes yet. The caller writes them: they are returned only once. */
export function takeUnwrittenMarks(): NotesNode[] {
  const lines = describeUnwrittenMarks()
  const { bookmarks, markBookmarksInNotes } = useMeetingStore.getState()
  if (lines.length > 0) markBookmarksInNotes(bookmarks.map(({ id }) => id))
  return lines
}

/** For a recovery after a crash or a quit. Whoever takes the marks later writes them anew, with all that was said by then. */
export function storeUnwrittenMarks(): void {
  const { meetingSessionId, duration } = useMeetingStore.getState()
  const lines = describeUnwrittenMarks()
  // A meeting that never made a sound leaves its notes to the next one, where such a mark means nothing.
  if (!meetingSessionId || lines.length === 0 || duration === 0) return
  const notes = `${getMeetingNotes()}\n\n${writeNotesMarkdown({ type: 'doc', content: lines })}`.trim()
  desktop.notes.save(meetingSessionId, notes).catch(logFailure('[Meeting] A mark is not stored yet:'))
}

function describeUnwrittenMarks(): NotesNode[] {
  const { status, bookmarks } = useMeetingStore.getState()
  const marks = isLiveMeetingStatus(status) ? bookmarks.filter(({ inNotes }) => !inNotes) : []
  return marks.map(({ timestampMs }) => momentLine(timestampMs, quoteAt(timestampMs)))
}

export function quoteLine(speaker: string | null | undefined, text: string): string {
  const words = `“${collapseSpaces(text)}”`
  return speaker ? `${speaker}: ${words}` : words
}

function momentLine(atMs: Milliseconds, quote: string | null): NotesNode {
  const stamp = momentStamp(atMs)
  return paragraph(quote ? `${stamp} ${quote}` : stamp)
}

function clip(text: string): string {
  const letters = [...text]
  return letters.length > QUOTE_LENGTH ? `${letters.slice(0, QUOTE_LENGTH).join('').trimEnd()}…”` : text
}
