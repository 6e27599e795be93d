/** Notes refer to moments of the recording: in the times of their lines, and in stamps such as [~12:30]. */
import type { NotesRow } from '@bridge/namespaces/notes'
import { parseNoteLineTimes, serializeNoteLineTimes } from '@shared/notes/line-times'
import { parseTimestamp, TIMESTAMP } from '@shared/notes/timestamps'
import { momentStamp } from '@shared/time/clock'
import { type Seconds, toMilliseconds } from '@shared/time/durations'
import { clampTo, type TimeSpan } from '@shared/time/spans'

export type NotesTexts = Pick<NotesRow, 'raw_content' | 'enhanced_content' | 'line_times_json'>

/** A moment that was cut off moves to the nearer end of the recording, so that no link leads nowhere. */
export function trimNotes(notes: NotesTexts, kept: TimeSpan): NotesTexts {
  return moveTimes(notes, (time) => clampTo(kept, time) - kept.start)
}

/** The notes as they were, or, if the person has written since, theirs with the times moved back. */
export function untrimNotes(notes: NotesTexts, original: NotesTexts | undefined, kept: TimeSpan): NotesTexts {
  const trimmed = original && trimNotes(original, kept)
  const isUntouched = notes.raw_content === trimmed?.raw_content && notes.enhanced_content === trimmed.enhanced_content
  return original && isUntouched ? original : moveTimes(notes, (time) => time + kept.start)
}

function moveTimes(notes: NotesTexts, move: (time: Seconds) => Seconds): NotesTexts {
  const moveStamps = (text: string) =>
    text.replace(TIMESTAMP, (_, time: string) => momentStamp(toMilliseconds(move(parseTimestamp(time)))))
  const lines = parseNoteLineTimes(notes.line_times_json)
  return {
    raw_content: moveStamps(notes.raw_content),
    enhanced_content: notes.enhanced_content && moveStamps(notes.enhanced_content),
    line_times_json:
      lines.length > 0
        ? serializeNoteLineTimes(lines.map(({ text, t }) => ({ text, t: toMilliseconds(move(t / 1000)) })))
        : notes.line_times_json,
  }
}
