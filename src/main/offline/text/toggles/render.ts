import type { TranscriptSegment } from '@shared/recordings/transcript'
import type { SpeakerNames } from '@shared/speakers/names'
import { effectiveSegmentSpeaker, speakerDisplayName } from '@shared/speakers/segment-speakers'

/** A line of a translation as the transcript's language tabs read it. */
type TabSegment = Pick<TranscriptSegment, 'text'> & Partial<Pick<TranscriptSegment, 'start' | 'end' | 'speaker'>>

export function toTabSegments(segments: TranscriptSegment[]): TabSegment[] {
  return segments.map((segment) => {
    const { text, start, end } = segment
    return { text, start, end, speaker: effectiveSegmentSpeaker(segment) }
  })
}

/** A paragraph for each line with words, after the name of its speaker. */
export function formatTranslatedSegmentsForFlatRender(segments: TranscriptSegment[], names: SpeakerNames): string {
  return segments
    .filter(({ text }) => text.trim())
    .map((segment) => {
      const speaker = speakerDisplayName(segment, names)
      return speaker ? `${speaker}: ${segment.text.trim()}` : segment.text.trim()
    })
    .join('\n\n')
}
