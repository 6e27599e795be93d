import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { type Milliseconds, SECOND } from '@shared/time/durations'

const LONG_SILENCE = 5 * SECOND
const MOST_SEGMENTS = 8

interface SegmentBlock {
  speaker: string | null
  start: Milliseconds
  segments: CloudTranscriptSegment[]
}

/** A block ends with its speaker, after a long silence, or when it is full. */
export function toSegmentBlocks(segments: readonly CloudTranscriptSegment[]): SegmentBlock[] {
  const blocks: SegmentBlock[] = []
  for (const segment of segments) {
    const open = blocks.at(-1)
    const speaker = segment.speaker ?? null
    if (open && open.speaker === speaker && continues(open.segments, segment)) open.segments.push(segment)
    else blocks.push({ speaker, start: segment.start, segments: [segment] })
  }
  return blocks
}

function continues(spoken: CloudTranscriptSegment[], next: CloudTranscriptSegment): boolean {
  const end = spoken.at(-1)?.end ?? next.start
  return spoken.length < MOST_SEGMENTS && next.start - end <= LONG_SILENCE
}
