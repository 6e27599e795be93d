import type { TranscriptDetail } from '../cloud/transcripts'
import type { TranscriptSegment } from '../recordings/transcript'
import { UNKNOWN_SPEAKER } from '../speakers/labels'
import { namesOfSpeakers } from '../speakers/names'
import { effectiveSegmentSpeaker, type SegmentSpeaker, speakerDisplayName } from '../speakers/segment-speakers'
import { clockText } from '../time/clock'
import { type Milliseconds, SECOND } from '../time/durations'

/** The transcript as a model reads it: a line for each segment, after its speaker when that is known. */
export function reconstructTranscriptFromSegments(segments: TranscriptSegment[]): string {
  return segments
    .map((segment) => withSpeaker(knownSpeakerOf(segment), segment.text))
    .filter((line) => line.trim())
    .join('\n')
}

type NamedTranscript = Pick<TranscriptDetail, 'segments' | 'speakers' | 'fullText'>

/** The same of a recording as pages and the cloud have it, with its speakers' names. */
export function namedTranscriptText(detail: NamedTranscript): string {
  return namedLines(detail)
    .map(({ line }) => line)
    .join('\n')
}

/** Each line begins with its time, so that an answer can cite it. */
export function timedTranscriptText(detail: NamedTranscript): string {
  return namedLines(detail)
    .map(({ line, start }) => (start === null ? line : `[${clockText(start / SECOND)}] ${line}`))
    .join('\n')
}

function namedLines({ segments, speakers, fullText }: NamedTranscript): { line: string; start: Milliseconds | null }[] {
  const names = namesOfSpeakers(speakers)
  const lines = segments.map((segment) => {
    const line = withSpeaker(speakerDisplayName(segment, names) ?? undefined, segment.text)
    return { line, start: segment.start }
  })
  const spoken = lines.filter(({ line }) => line.trim())
  const text = fullText.trim()
  return spoken.length > 0 || !text ? spoken : [{ line: text, start: null }]
}

export function knownSpeakerOf(segment: SegmentSpeaker): string | undefined {
  const speaker = effectiveSegmentSpeaker(segment)
  return speaker === UNKNOWN_SPEAKER ? undefined : speaker
}

export function withSpeaker(speaker: string | undefined, text: string): string {
  return speaker ? `${speaker}: ${text}` : text
}
