import type { SpokenTurn } from '@shared/speakers/colours'
import { formatSpeakerLabel } from './format'
import type { MeetingCapture, TranscriptTurn } from './meeting-state'

type SpeakerNames = Readonly<Record<string, string>>

/** Attendees are never matched to labels: that would put an invited person's name over somebody else's words. */
export function resolveSpeakerName(label: string, speakerNames: SpeakerNames): string {
  return speakerNames[label] || formatSpeakerLabel(label)
}

/** Empty for a turn whose speaker is not known. */
export function resolveTurnDisplayName(
  { speaker, speakerOverride }: Pick<TranscriptTurn, 'speaker' | 'speakerOverride'>,
  speakerNames: SpeakerNames,
): string {
  return speakerOverride || (speaker ? resolveSpeakerName(speaker, speakerNames) : '')
}

/**
 * The last turn with a speaker, while words are being heard. Where voices are told apart live, `voice` is the label of
 * the one that is heard, or null while it is not known: the last turn may be somebody else's.
 */
export function speakingTurn(
  turns: readonly TranscriptTurn[],
  partialText: string,
  voice?: string | null,
): SpokenTurn | null {
  if (!partialText.trim()) return null
  if (voice !== undefined) return voice ? { speaker: voice } : null
  return turns.findLast(({ speaker }) => speaker) ?? null
}

/** The voice behind the words being heard. Undefined where voices are not told apart live. */
export function heardVoice({
  liveSpeakerNames,
  partialSpeaker,
}: Pick<MeetingCapture, 'liveSpeakerNames' | 'partialSpeaker'>): string | null | undefined {
  return liveSpeakerNames && (partialSpeaker ?? null)
}
