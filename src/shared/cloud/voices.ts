/** The voices that the account knows. Every path begins with `/api/v1/voice-profiles`. */

import type { Seconds } from '../time/durations'
import type { PersonRef } from './people'

/** Which words the person agreed to before their own voice was recorded. New words are a new version. */
export const VOICE_CONSENT_V1_VERSION = 'voice-consent-2026-10-02'
export const VOICE_CONSENT_VERSION = 'voice-consent-2026-11-06'
/** The recording is kept, so that the person can listen to it. */
export const VOICE_CONSENT_V3_VERSION = 'voice-consent-2026-11-08'

export const SHORTEST_VOICE_SAMPLE: Seconds = 10
export const LONGEST_VOICE_SAMPLE: Seconds = 60

export type VoiceDeviceClass = 'computer' | 'phone'

/** What is known of a recorded voice, as far as the service says. */
interface VoiceSampleFacts {
  deviceClass?: VoiceDeviceClass | null
  inputLabel?: string
  /** How often it recognised the person. */
  matchCount?: number
  seconds?: Seconds
  /** Its recording is kept and can be played. */
  hasSampleAudio?: boolean
}

/** The main sample of the user's own voice. */
export interface OwnVoiceSample extends VoiceSampleFacts {
  id: string
  createdAt: string
  lastMatchedAt: string | null
}

export interface FurtherVoiceSample extends OwnVoiceSample {
  /** `recording`: taken from one in which the user named themselves. */
  source: 'device' | 'recording'
}

/** Somebody whose voice the user keeps or has asked for. */
export interface KeptVoice {
  id: string
  name: string
  email: string | null
  status: 'enrolled' | 'invited'
  createdAt: string
  lastMatchedAt: string | null
  /** Until when a saved voice is kept. */
  expiresAt: string | null
  /** Until when the link works. */
  inviteExpiresAt: string | null
  metInPerson: boolean
}

/** The voice state of the signed-in user. */
export interface VoiceProfiles {
  enabled: boolean
  /** Voices that nobody has named can be looked for. */
  unnamedVoices?: true
  /** Others may be asked for their voice. */
  askEnabled: boolean
  askEmailEnabled: boolean
  inPersonEnabled: boolean
  consentVersion: string
  /** Absent from an older service. */
  ownerFirstName?: string | null
  self: OwnVoiceSample | null
  selfSamples?: FurtherVoiceSample[]
  multiDevice?: boolean
  people: KeptVoice[]
  sharedWith?: unknown[]
  named: unknown[]
}

/** `GET /` */
export interface VoiceProfilesReply extends VoiceProfiles {
  consentVersions: string[]
}

/** Refusals of `POST /self`, `/self/samples` and `/self/from-recording`. The first two take a form with the sound. */
export type OwnSampleProblem =
  | 'NO_VOICE'
  | 'AUDIO_TOO_SHORT'
  | 'RATE_LIMITED'
  | 'NOT_FOUND'
  | 'NOT_NAMED'
  | 'NO_SELF'
  | 'NOT_LIKE_YOU'
  | 'LIMIT_REACHED'
  | 'NOT_ENOUGH_SPEECH'
  | 'SAME_AS_OTHER'
  | 'PRIVATE'
  | 'NO_AUDIO'
  | 'TOO_LONG'

/** `POST /self/from-recording`: the speaker is the one whom the user named as themselves. */
export interface OwnVoiceFromRecording {
  transcriptId: string
  speakerId: string
}

export type VoiceAskReason = 'general' | 'captions'

/** `POST /invites` */
export interface VoiceAsk {
  name: string
  reason: VoiceAskReason
  /** `link`: the user passes it on. */
  send: 'email' | 'link'
  personKey?: string
  /** The language of the request. */
  locale?: string
  /** Added to People a moment ago. */
  newPerson?: true
  email?: string
}

export interface VoiceAskResult {
  id: string
  url: string
  expiresAt: string
  emailed: boolean
  /** The message to pass on, with the link. */
  shareText: string
}

/** Why `POST /invites` refuses. With `EMAIL_RECENTLY_SENT` comes `retryAfter`, an ISO date. */
export type VoiceAskProblem =
  | 'DO_NOT_CONTACT'
  | 'EMAIL_RECENTLY_SENT'
  | 'DAILY_LIMIT'
  | 'LIMIT_REACHED'
  | 'IS_YOU'
  | 'ALREADY_APPROVED'
  | 'NO_EMAIL'
  | 'PERSON_HIDDEN'

/** The voice of somebody on People. */
export interface PersonVoice {
  profileId: string
  /** `invitee` recorded it through a link. */
  kind: 'invitee' | 'in_person'
  /** `lapsed`: the link ended without an answer. */
  status: 'approved' | 'asked' | 'removed' | 'lapsed'
  /** Until when the link works. */
  expiresAt: string | null
  /** From when the person may be e-mailed again. */
  emailAgainAt: string | null
  /** Since the user last looked. */
  newlyApproved: boolean
}

export interface PersonVoiceSample {
  profileId: string
  /** `asked`: a link for another sample is open. */
  status: 'approved' | 'asked'
  method: 'in_person' | 'link'
  /** Where one was met in person. */
  platform: 'ios' | 'android' | 'desktop' | 'web' | null
  /** Where the link was opened; `calls` is a computer. */
  where: 'calls' | 'phone' | null
  channel: 'email' | 'link' | null
  /** When it was recorded. */
  at: string
  expiresAt: string | null
  seconds: Seconds | null
  matchCount: number
  lastMatchedAt: string | null
  hasSampleAudio: boolean
  /** The spoken yes is kept and can be played. */
  hasConsentClip: boolean
  /** Recognise the person by this one first. */
  preferred: boolean
}

/** `GET /same-voice` has them as `pairs`. */
export interface SameVoicePair {
  a: PersonRef & { profileId: string }
  b: PersonRef & { profileId: string }
  /** How alike they are, from 0 to 1. */
  score: number
}

/** One speaker of one recording in the cloud. */
export interface UnnamedVoiceMember {
  transcriptId: string
  mediaId: string
  title: string
  recordedAt: string
  speakerId: string
  label: string
  speechSec: Seconds
  /** Where only this speaker talks. */
  clip: { start: Seconds; end: Seconds }
  /** Some of what was said. */
  snippets: string[]
}

export type UnnamedVoiceLikely = { kind: 'you' } | { kind: 'person'; personKey: string; name: string }

/** Speakers who sound like one person. */
export interface UnnamedVoiceGroup {
  id: string
  likely: UnnamedVoiceLikely | null
  members: UnnamedVoiceMember[]
}

/** `GET /unnamed-voices` */
export interface UnnamedVoices {
  enabled: boolean
  /** How many were looked at, and how many could not be. */
  recordings: number
  failedRecordings: number
  speakers: number
  groups: UnnamedVoiceGroup[]
}

export type UnnamedVoiceTarget =
  { kind: 'you' } | { kind: 'person'; personKey: string; name: string } | { kind: 'name'; name: string }

/** `POST /unnamed-voices/name` */
export interface UnnamedVoiceNaming {
  members: Pick<UnnamedVoiceMember, 'transcriptId' | 'speakerId'>[]
  target: UnnamedVoiceTarget
}

export interface UnnamedVoiceNamed {
  name: string
  personKey: string | null
  renamed: number
  skipped: number
  /** Whether the voice will be known from now on. */
  sample: 'queued' | 'needs_consent' | 'none'
}

export const VOICE_PROFILES_PATH = '/api/v1/voice-profiles'

/** The wordings of the card for a voice met in person, the oldest first. Who keeps one keeps those before it. */
export const IN_PERSON_CARD_VERSIONS = [
  'in-person-card-2026-11-07',
  'in-person-card-2026-11-08',
  'in-person-card-2026-11-09',
  'in-person-card-2026-11-10',
] as const
export const IN_PERSON_CONSENT_VERSION = 'voice-in-person-2026-11-06'

/** Why a voice met in person was not saved. */
export type InPersonProblem =
  | 'SPEAKER_MISMATCH'
  | 'NAME_IN_USE'
  | 'ALREADY_SAVED'
  | 'SAME_AS_REQUESTER'
  | 'IS_YOU'
  | 'LIMIT_REACHED'
  | 'AUDIO_TOO_SHORT'
  | 'NO_VOICE'
  | 'CONSENT_CLIP_TOO_SHORT'
  | 'CONSENT_NO_VOICE'
  | 'NOT_FOUND'
  | 'OFFLINE'
  | 'SAVE_FAILED'

/** `GET /in-person` */
export interface InPersonVoices {
  enabled: boolean
  people: { id: string; name: string }[]
  cardVersion: string
  cardVersions: string[]
  consentVersions: string[]
}

/** `POST /in-person/forget`, with the sound in which somebody asked for it */
export type ForgottenVoice =
  { result: 'forgotten'; id: string; name: string } | { result: 'not_sure' | 'too_short' | 'no_voices' }

/** `GET /local-voiceprints`. With `?vectors=0` it has the first two fields alone. */
export interface LocalVoiceprints {
  enabled: boolean
  enrolled: boolean
  /** How alike a voice must be to count as the same. */
  thresholds?: { high: number; medium: number }
  /** Voices met in person are among them. */
  inPersonVoices?: boolean
  profiles?: {
    id: string
    kind: 'self' | 'named' | 'invitee'
    name: string
    model: string
    vector: number[]
    updatedAt: string
    /** The same for all samples of one person. */
    person?: string
  }[]
}
