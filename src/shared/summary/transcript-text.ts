import type { TranscriptDetail } from '../cloud/transcripts'
import type { TranscriptSegment } from '../recordings/transcript'
import { speakerLabelText, UNKNOWN_SPEAKER } from '../speakers/labels'
import { effectiveSegmentSpeaker, type SegmentSpeaker } from '../speakers/segment-speakers'

/** The transcript as a model reads it: a line for each segment, after its speaker when that is known. */
export function reconstructTranscriptFromSegments(segments: TranscriptSegment[]): string {
  return segments
    .map((segment) => withSpeaker(knownSpeakerOf(segment), segment.text))
    .filter((line) => line.trim())
    .join('\n')
}

/** The same of a recording as pages and the cloud have it, with its speakers' names. */
export function namedTranscriptText(detail: Pick<TranscriptDetail, 'segments' | 'speakers' | 'fullText'>): string {
  const names = new Map(
    detail.speakers.map(({ label, displayName }) => [label, displayName ?? speakerLabelText(label)]),
  )
  const lines = detail.segments.map((segment) => {
    const speaker = knownSpeakerOf(segment)
    return withSpeaker((speaker && names.get(speaker)) ?? speaker, segment.text)
  })
  return lines.filter((line) => line.trim()).join('\n') || detail.fullText.trim()
}

export function knownSpeakerOf(segment: SegmentSpeaker): string | undefined {
  const speaker = effectiveSegmentSpeaker(segment)
  return speaker === UNKNOWN_SPEAKER ? undefined : speaker
}

export function withSpeaker(speaker: string | undefined, text: string): string {
  return speaker ? `${speaker}: ${text}` : text
}
