import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import { isFull } from '@shared/export/turns'
import { effectiveSegmentSpeaker, typedSegmentSpeakerName } from '@shared/speakers/segment-speakers'
import { separatorBetween } from '@shared/text/transcript-find'
import { longClock } from '@shared/time/clock'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { formatSpeakerLabel2 } from './speaker-labels'

interface Turn {
  /** Empty for nobody. */
  speaker: string
  isTyped: boolean
  start: Milliseconds
  text: string
}

/** The whole transcript for reading elsewhere, each turn with its time, and its speaker where any are told apart. */
export function transcriptFullText({
  segments,
  speakers,
  fullText,
}: Pick<TranscriptDetail, 'segments' | 'speakers' | 'fullText'>): string {
  if (segments.length === 0) return fullText
  const turns = turnsOf(segments)
  const namesSpeakers = turns.some(({ speaker }) => speaker)
  return turns
    .map(({ speaker, isTyped, start, text }) => {
      const name = isTyped ? speaker : formatSpeakerLabel2(speaker, speakers)
      return `${namesSpeakers ? `${name} ` : ''}(${longClock(start / SECOND)}): ${text}`
    })
    .join('\n\n')
}

function turnsOf(segments: CloudTranscriptSegment[]): Turn[] {
  const turns: Turn[] = []
  for (const segment of segments) {
    const typedName = typedSegmentSpeakerName(segment)
    const speaker = typedName ?? effectiveSegmentSpeaker(segment) ?? ''
    const text = segment.text.trim()
    // A translation may have nothing for a short line.
    if (!text) continue
    const open = turns.at(-1)
    if (open && keyOf(open.speaker) === keyOf(speaker) && !isFull(open.text)) {
      open.text += separatorBetween(open.text, text) + text
    } else turns.push({ speaker, isTyped: typedName !== null, start: segment.start, text })
  }
  return turns
}

function keyOf(speaker: string): string {
  return speaker.trim().toLowerCase()
}
