import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { Milliseconds } from '@shared/time/durations'

/** The line that is spoken at a moment, with its speaker. */
export function lineAt(
  { detail: { segments, speakers } }: OpenRecording,
  startMs: Milliseconds,
): { speaker: string | null; text: string } | null {
  const segment = segments.findLast(({ start }) => start <= startMs + 250) ?? segments[0]
  if (!segment) return null
  const speaker = speakers.find(({ label }) => label === segment.speaker)
  return { speaker: speaker?.displayName ?? null, text: segment.text.trim() }
}
