import { formatSpeakerLabel } from './format'
import type { TranscriptTurn } from './meeting-state'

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

/** The last turn with a speaker, while words are being heard. */
export function speakingTurn(turns: readonly TranscriptTurn[], partialText: string): TranscriptTurn | null {
  return (partialText.trim() && turns.findLast(({ speaker }) => speaker)) || null
}
