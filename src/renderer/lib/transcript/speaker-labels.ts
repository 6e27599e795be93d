/** How a finished transcript names its speakers. */

import { getT } from '@renderer/lib/i18n'
import type { CloudTranscriptSegment, TranscriptSpeaker } from '@shared/cloud/transcripts'
import {
  bareSpeakerLabel,
  friendlySpeakerLabel,
  isPlaceholderName,
  sameSpeakerLabel,
  speakerLabelText,
} from '@shared/speakers/labels'
import { effectiveSegmentSpeaker, typedSegmentSpeakerName } from '@shared/speakers/segment-speakers'
import { speakerWords } from './words'

/** The row of the voice that a line names. */
export function findSpeaker(
  label: string | null | undefined,
  speakers: readonly TranscriptSpeaker[],
): TranscriptSpeaker | undefined {
  return speakers.find((speaker) => [speaker.label, speaker.id].some((own) => sameSpeakerLabel(own, label)))
}

/** They are changed on those lines. A name that is also the label of a voice, such as one's own, is changed everywhere. */
export function namesTypedForLines(segments: readonly CloudTranscriptSegment[]): ReadonlySet<string> {
  const typed = new Set(segments.flatMap((segment) => typedSegmentSpeakerName(segment) ?? []))
  for (const segment of segments) {
    if (!typedSegmentSpeakerName(segment)) typed.delete(effectiveSegmentSpeaker(segment) ?? '')
  }
  return typed
}

/** To be renamed. A voice may have no row yet. */
export function speakerToName(label: string, speakers: readonly TranscriptSpeaker[]): TranscriptSpeaker {
  return findSpeaker(label, speakers) ?? { id: '', label, displayName: null }
}

/** On a paragraph: the given name, else "Speaker A". A label that is a name itself is shown as it stands. */
export function getSpeakerDisplayName(
  label: string | null | undefined,
  speakers: readonly TranscriptSpeaker[],
): string {
  const { t } = getT(speakerWords)
  if (!label || !speakerLabelText(label)) return t('txDetailUnknownSpeaker')
  const letters = speakerLetters(label)
  return getSpeakerName(label, speakers) ?? (letters ? t('txDetailSpeakerLabel', { label: letters }) : label)
}

/** Null for a voice that nobody has named. */
export function getSpeakerName(label: string, speakers: readonly TranscriptSpeaker[]): string | null {
  const name = findSpeaker(label, speakers)?.displayName?.trim()
  if (name && !isPlaceholderName(name, label)) return name
  return speakerLetters(label) ? null : label
}

/** In running text, where a name that no row knows must still read as a speaker. */
export function formatSpeakerLabel2(label: string | null | undefined, speakers: readonly TranscriptSpeaker[]): string {
  const { t } = getT(speakerWords)
  if (!label || !speakerLabelText(label)) return t('txDetailUnknownSpeaker')
  const name = findSpeaker(label, speakers)?.displayName
  return name || t('txDetailSpeakerLabel', { label: speakerLetters(label) ?? bareSpeakerLabel(label).toUpperCase() })
}

/** "B" for "Speaker B", "b", "0:B" and "speaker_2"; null for a name. */
function speakerLetters(label: string): string | null {
  const text = speakerLabelText(label) ?? ''
  if (!/^speaker /i.test(text)) return null
  const letters = bareSpeakerLabel(text)
  return /^[1-9]\d*$/.test(letters) ? bareSpeakerLabel(friendlySpeakerLabel(Number(letters) - 1)) : letters
}
