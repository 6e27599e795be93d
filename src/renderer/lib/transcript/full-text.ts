import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import { effectiveSegmentSpeaker, typedSegmentSpeakerName } from '@shared/speakers/segment-speakers'
import { longClock } from '@shared/time/clock'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { formatSpeakerLabel2 } from './speaker-labels'

interface Turn {
  speaker: string
  isTyped: boolean
  start: Milliseconds
  texts: string[]
}

const NO_SPEAKER = 'Speaker'

/** The whole transcript for reading elsewhere, each turn with its speaker and time. */
export function transcriptFullText({
  segments,
  speakers,
  fullText,
}: Pick<TranscriptDetail, 'segments' | 'speakers' | 'fullText'>): string {
  if (segments.length === 0) return fullText
  return turnsOf(segments)
    .map(({ speaker, isTyped, start, texts }) => {
      const name = isTyped ? speaker : formatSpeakerLabel2(speaker, speakers)
      return `${name} (${longClock(start / SECOND)}): ${texts.join(' ')}`
    })
    .join('\n\n')
}

function turnsOf(segments: CloudTranscriptSegment[]): Turn[] {
  const turns: Turn[] = []
  for (const segment of segments) {
    const typedName = typedSegmentSpeakerName(segment)
    const speaker = typedName ?? effectiveSegmentSpeaker(segment) ?? NO_SPEAKER
    const open = turns.at(-1)
    if (open && keyOf(open.speaker) === keyOf(speaker)) open.texts.push(segment.text.trim())
    else turns.push({ speaker, isTyped: typedName !== null, start: segment.start, texts: [segment.text.trim()] })
  }
  return turns
}

function keyOf(speaker: string): string {
  return speaker.trim().toLowerCase()
}
