/**
 * Whether a voice met in person may be saved, and whose voice asks to be forgotten. The account and this computer go by
 * the same rules.
 */

import type { InPersonProblem } from '@shared/cloud/voices'
import { LIVE_SPEAKER_DEFAULTS } from '@shared/live-speakers/params'
import { sameSpeakerName } from '@shared/speakers/names'
import { cosineSimilarity, type Vector } from '@shared/speakers/vectors'
import type { Seconds } from '@shared/time/durations'
import { type MeasuredVoice, SAME_VOICE } from './measure-voice'

interface KeptVoice {
  name: string
  personKey: string | null
  vector: Vector
}

interface MetVoice {
  name: string
  personKey: string | null
  sample: MeasuredVoice
  /** The spoken yes. */
  consent: MeasuredVoice
  /** A parent has said yes for a child. */
  isByParent: boolean
}

export const MOST_KEPT_VOICES = 100

const SHORTEST_YES: Seconds = 1.5
const SHORTEST_SAMPLE: Seconds = 3
/** Shorter sound says nothing certain of a voice. */
const SHORTEST_REQUEST: Seconds = 1
/** A yes is short, and so says less about the voice than a sample. Two people stay below this all the same. */
const SAME_VOICE_IN_A_YES = 0.58

/** Null when nothing stands against it. `own` are the samples of the user's own voice. */
export function findInPersonProblem(
  { name, personKey, sample, consent, isByParent }: MetVoice,
  { own, kept }: { own: Vector[]; kept: KeptVoice[] },
): { code: InPersonProblem; existingName?: string } | null {
  const { vector } = sample
  if (!vector) return { code: 'NO_VOICE' }
  if (sample.speechSeconds < SHORTEST_SAMPLE) return { code: 'AUDIO_TOO_SHORT' }
  if (consent.seconds < SHORTEST_YES) return { code: 'CONSENT_CLIP_TOO_SHORT' }
  if (consent.speechSeconds === 0) return { code: 'CONSENT_NO_VOICE' }
  const canCompareYes = consent.vector && consent.speechSeconds >= SHORTEST_YES && !isByParent
  if (canCompareYes && cosineSimilarity(vector, consent.vector ?? []) < SAME_VOICE_IN_A_YES) {
    return { code: 'SPEAKER_MISMATCH' }
  }
  if (own.some((voice) => cosineSimilarity(vector, voice) >= SAME_VOICE)) return { code: 'SAME_AS_REQUESTER' }
  const alike = kept.find((voice) => cosineSimilarity(vector, voice.vector) >= SAME_VOICE)
  if (alike) return { code: 'ALREADY_SAVED', existingName: alike.name }
  if (kept.some((voice) => sameSpeakerName(voice.name, name))) return { code: 'NAME_IN_USE' }
  const saved = personKey && kept.find((voice) => voice.personKey === personKey)
  if (saved) return { code: 'ALREADY_SAVED', existingName: saved.name }
  return kept.length >= MOST_KEPT_VOICES ? { code: 'LIMIT_REACHED' } : null
}

/** For whoever also said the name that the voice has: two people are never more alike. */
const SAME_VOICE_WITH_NAME = 0.6
/** How much more alike it must be than the next person's voice. */
const CLEAR_LEAD = 0.08

/** A name that was said makes up for a little likeness, never for a different voice. `own` is the voice of the user. */
export function findWhoAsked<Voice extends KeptVoice>(
  { vector, speechSeconds }: MeasuredVoice,
  spokenName: string,
  kept: readonly Voice[],
  own: readonly Vector[],
): Voice | 'too_short' | 'not_sure' {
  if (!vector || speechSeconds < SHORTEST_REQUEST) return 'too_short'
  const likenessOf = (voice: Vector) => cosineSimilarity(vector, voice)
  const [voice] = kept.toSorted((a, b) => likenessOf(b.vector) - likenessOf(a.vector))
  if (!voice) return 'not_sure'
  const likeness = likenessOf(voice.vector)
  const ofPerson = listVoicesOfPerson(voice, kept)
  const rivals = [...kept.filter((other) => !ofPerson.includes(other)).map((other) => other.vector), ...own]
  const bar = haveSameFirstName(spokenName, voice.name) ? SAME_VOICE_WITH_NAME : SAME_VOICE
  const isClear = rivals.every((rival) => likeness - likenessOf(rival) >= CLEAR_LEAD)
  return likeness >= bar && isClear ? voice : 'not_sure'
}

/**
 * Somebody may be kept several times, also under two keys. Two people can share a name, and under two names the likeness
 * of `SAME_VOICE` is not enough: the voiceprints of two people have come up to 0.73.
 */
export function listVoicesOfPerson<Voice extends KeptVoice>(voice: KeptVoice, kept: readonly Voice[]): Voice[] {
  const isAlike = (other: KeptVoice) => {
    const bar = haveSameFirstName(voice.name, other.name) ? SAME_VOICE : LIVE_SPEAKER_DEFAULTS.duplicateCos
    return other === voice || cosineSimilarity(voice.vector, other.vector) >= bar
  }
  const keys = [voice, ...kept.filter(isAlike)].map(({ personKey }) => personKey)
  return kept.filter((other) => isAlike(other) || (other.personKey !== null && keys.includes(other.personKey)))
}

function haveSameFirstName(one: string, other: string): boolean {
  const firstWord = (name: string) => name.trim().split(/\s+/)[0] ?? ''
  return sameSpeakerName(firstWord(one), firstWord(other))
}
