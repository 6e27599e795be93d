/** Names anonymous speakers after the invited people, from what they say to each other. */
import { isAnonymousLabel } from '@renderer/meeting/state/llm-transcript'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { SpeakerHint, SpeakerHintsRequest } from '@shared/live-ai/speaker-hints'
import { attendeeDisplayName } from '@shared/speakers/attendees'
import { isPlaceholderName, sameSpeakerLabel, speakerLabelText } from '@shared/speakers/labels'
import { fold } from '@shared/text/fold'
import { fetchSpeakerHints } from './helpers'
import { readRunOptions } from './meeting-context'

/**
 * Both conditions have to hold: with 14 turns nothing is due, and with 15 or more it is due as
 * long as one speaker still has an anonymous label.
 */
const MIN_TURNS = 15
const MIN_CONFIDENCE = 0.7
/**
 * Digits, colons and line breaks fail this test, and so does anything longer than 60 characters.
 */
const NAME = /^[\p{L}\p{M} .,'’-]{1,60}$/u

export function areSpeakerHintsDue(): boolean {
  const turns = useMeetingStore.getState().transcriptTurns
  return turns.length >= MIN_TURNS && turns.some(({ speaker }) => isAnonymousLabel(speaker))
}

/** Resolves with false when there was no answer. Never replaces a name. */
export async function applySpeakerHints(signal?: AbortSignal): Promise<boolean> {
  // The session id is kept from before the request, because the person may have moved on to
  // another meeting by the time the answer arrives.
  const { transcriptTurns, attendees, meetingSessionId } = useMeetingStore.getState()
  const lines = transcriptTurns.map(({ speaker, text }) => `${speakerLabelText(speaker) ?? 'Unknown'}: ${text}`)
  const request = { transcriptText: lines.join('\n\n'), attendees: attendees.map(attendeeDisplayName) }
  console.info('[SpeakerHints] Firing with', transcriptTurns.length, 'turns')
  const hints = await fetchSpeakerHints(request, { ...readRunOptions(), signal })
  // An answer whose hints were all turned down still gives true; false stands for an empty list or
  // a meeting that has changed.
  if (hints.length === 0 || useMeetingStore.getState().meetingSessionId !== meetingSessionId) return false

  const applied = hints.filter((hint) => applyHint(hint, request)).length
  console.info(`[SpeakerHints] Auto-applied ${applied} of ${hints.length} mappings`)
  return true
}

/**
 * Reads the store anew for each hint, so a name that was set while the request ran blocks the
 * hint. The name is stored under the transcript's own label, not under the model's spelling of it.
 */
function applyHint({ rawLabel, suggestedName: name, confidence }: SpeakerHint, request: SpeakerHintsRequest): boolean {
  const { transcriptTurns, speakerNames, setSpeakerName } = useMeetingStore.getState()
  const label = transcriptTurns.find(({ speaker }) => sameSpeakerLabel(speaker, rawLabel))?.speaker
  if (!isAnonymousLabel(label) || speakerNames[label] || confidence < MIN_CONFIDENCE) return false
  if (!name || isPlaceholderName(name, label) || !isKnownName(name, request)) return false
  setSpeakerName(label, name, 'auto')
  return true
}

/** Nobody checks these names before they stand in the transcript, so one that the model made up is dropped. */
function isKnownName(name: string, { attendees, transcriptText }: SpeakerHintsRequest): boolean {
  // The test for an empty folded name is needed because every string includes the empty one, so
  // such a name would count as known.
  return (
    NAME.test(name) &&
    fold(name) !== '' &&
    [...attendees, transcriptText].some((text) => fold(text).includes(fold(name)))
  )
}
