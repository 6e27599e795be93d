import type { TranscriptSegment } from '@shared/recordings/transcript'
import { knownSpeakerOf, withSpeaker } from '@shared/summary/transcript-text'
import type { Seconds } from '@shared/time/durations'

/** The start time of each line of `transcript`. Null unless the segments give exactly that text, line for line. */
export function lineStartsFromSegments(
  segments: readonly Partial<TranscriptSegment>[] | null | undefined,
  transcript: string,
): Seconds[] | null {
  if (!Array.isArray(segments) || !transcript) return null
  const lines: string[] = []
  const starts: Seconds[] = []
  for (const segment of segments) {
    const text = typeof segment.text === 'string' ? segment.text : ''
    const line = withSpeaker(knownSpeakerOf(segment), text)
    if (!line.trim()) continue
    lines.push(line)
    starts.push(Number.isFinite(segment.start) ? segment.start : (starts.at(-1) ?? 0))
  }
  return lines.join('\n') === transcript && transcript.split('\n').length === starts.length ? starts : null
}
