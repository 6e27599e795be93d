/*
 * Finds the transcript line that belongs to a cited moment.
 */
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { formatSpeakerLabel2 } from '@renderer/lib/transcript/speaker-labels'
import type { Milliseconds } from '@shared/time/durations'

/** The line that is spoken at a moment, with its speaker. */
export function lineAt(
  { detail: { segments, speakers } }: OpenRecording,
  startMs: Milliseconds,
): { speaker: string | null; text: string } | null {
  // Allows a quarter of a second: 5000 finds a line that starts at 5200. A moment before the first
  // line gets the first.
  const segment = segments.findLast(({ start }) => start <= startMs + 250) ?? segments[0]
  if (!segment) return null
  const speaker = segment.speaker ? formatSpeakerLabel2(segment.speaker, speakers) : null
  return { speaker, text: segment.text.trim() }
}
