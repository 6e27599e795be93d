import type { TranscriptSegment } from '../recordings/transcript'
import { UNKNOWN_SPEAKER } from '../speakers/labels'
import { effectiveSegmentSpeaker, type SegmentSpeaker } from '../speakers/segment-speakers'

/** The transcript as a model reads it: a line for each segment, after its speaker when that is known. */
export function reconstructTranscriptFromSegments(segments: TranscriptSegment[]): string {
  return segments
    .map((segment) => withSpeaker(knownSpeakerOf(segment), segment.text))
    .filter((line) => line.trim())
    .join('\n')
}

export function knownSpeakerOf(segment: SegmentSpeaker): string | undefined {
  const speaker = effectiveSegmentSpeaker(segment)
  return speaker === UNKNOWN_SPEAKER ? undefined : speaker
}

export function withSpeaker(speaker: string | undefined, text: string): string {
  return speaker ? `${speaker}: ${text}` : text
}
