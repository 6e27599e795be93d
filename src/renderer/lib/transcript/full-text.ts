/*
 * Writes a transcript as plain text, one paragraph for each turn. Neighbouring segments of the
 * same speaker are first joined into turns, then each turn gets a name and a clock time. A
 * transcript without segments falls back to its stored full text.
 */
import { getT } from '@renderer/lib/i18n'
import type { CloudTranscriptSegment, TranscriptDetail } from '@shared/cloud/transcripts'
import { isFull } from '@shared/export/turns'
import { effectiveSegmentSpeaker, typedSegmentSpeakerName } from '@shared/speakers/segment-speakers'
import { separatorBetween } from '@shared/text/transcript-find'
import { longClock } from '@shared/time/clock'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { formatSpeakerLabel2 } from './speaker-labels'
import { speakerWords } from './words'

interface Turn {
  /** Empty for nobody. */
  speaker: string
  /**
   * A typed name is printed as it stands, while any other speaker goes through
   * `formatSpeakerLabel2`.
   */
  isTyped: boolean
  start: Milliseconds
  text: string
}

/** The whole transcript for reading elsewhere, each turn with its speaker and time. */
export function transcriptFullText({
  segments,
  speakers,
  fullText,
}: Pick<TranscriptDetail, 'segments' | 'speakers' | 'fullText'>): string {
  if (segments.length === 0) return fullText
  // The label is left empty on purpose, and the trim removes the space that this leaves beside the
  // word.
  const nobody = getT(speakerWords).t('txDetailSpeakerLabel', { label: '' }).trim()
  return turnsOf(segments)
    .map(({ speaker, isTyped, start, text }) => {
      const name = isTyped ? speaker : speaker ? formatSpeakerLabel2(speaker, speakers) : nobody
      return `${name} (${longClock(start / SECOND)}): ${text}`
    })
    .join('\n\n')
}

function turnsOf(segments: CloudTranscriptSegment[]): Turn[] {
  const turns: Turn[] = []
  for (const segment of segments) {
    const typedName = typedSegmentSpeakerName(segment)
    const speaker = typedName ?? effectiveSegmentSpeaker(segment) ?? ''
    const text = segment.text.trim()
    // Skipped before the open turn is looked at, so an empty segment of another speaker does not
    // split a turn in two.
    if (!text) continue
    const open = turns.at(-1)
    // A full turn is closed even if the same person goes on, and the next one starts with its own
    // time. A joined turn keeps the name and start of its first segment.
    if (open && keyOf(open.speaker) === keyOf(speaker) && !isFull(open.text)) {
      open.text += separatorBetween(open.text, text) + text
    } else turns.push({ speaker, isTyped: typedName !== null, start: segment.start, text })
  }
  return turns
}

/**
 * Makes "Ann " and "ann" the same speaker for joining. It is not used for display.
 */
function keyOf(speaker: string): string {
  return speaker.trim().toLowerCase()
}
