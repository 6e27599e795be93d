/** What People shows of somebody's voice. */

import type { Store } from '@cloud/store/store'
import type { PersonVoice, PersonVoiceSample } from '@shared/cloud/voices'
import { groupBy } from '@shared/group-by'
import { EMAIL_PAUSE_MS, isOpen, listRequests, type VoiceRequest } from './requests'
import { keptUntil, listSamples, type VoiceSample } from './samples'

export interface KnownVoice {
  /** As the user wrote it. */
  name: string
  summary: PersonVoice
  samples: PersonVoiceSample[]
}

const PLATFORMS = ['ios', 'android', 'desktop', 'web'] as const

/** By the person's key. Nobody is there who has neither a voice nor a request. */
export function readPersonVoices(store: Store, userId: string): Map<string, KnownVoice> {
  const samples = groupBy(
    listSamples(store, userId).filter(({ personKey }) => personKey !== null),
    ({ personKey }) => personKey ?? '',
  )
  const requests = groupBy(listRequests(store, userId), ({ personKey }) => personKey)
  const voices = [...new Set([...samples.keys(), ...requests.keys()])].flatMap((key) => {
    const known = describe(store, samples.get(key) ?? [], requests.get(key) ?? [])
    return known ? [[key, known] as const] : []
  })
  return new Map(voices)
}

function describe(store: Store, samples: VoiceSample[], requests: VoiceRequest[]): KnownVoice | null {
  // One that was cancelled only says when the last e-mail went out.
  const request = requests.find(({ state }) => state !== 'cancelled')
  const open = request && isOpen(store, request) ? request : undefined
  const chosen = samples.find(({ preferred }) => preferred) ?? samples.at(-1)
  const listed = [...samples.map(sampleOf), ...(open ? [requestedSample(open)] : [])]
  const emailAgainAt = nextEmailAt(requests)
  if (chosen) {
    const summary: PersonVoice = {
      profileId: chosen.id,
      kind: chosen.method === 'in_person' ? 'in_person' : 'invitee',
      status: 'approved',
      expiresAt: keptUntil(chosen),
      emailAgainAt,
      newlyApproved: samples.some(({ isNew }) => isNew),
    }
    return { name: chosen.name, summary, samples: listed }
  }
  // The user has forgotten a voice that was approved: then there is nothing to show.
  if (!request || request.state === 'approved') return null
  const status = open ? 'asked' : request.state === 'refused' ? 'removed' : 'lapsed'
  const { id: profileId, name, expiresAt } = request
  const summary = { profileId, kind: 'invitee', status, expiresAt, emailAgainAt, newlyApproved: false } as const
  return { name, summary, samples: listed }
}

/** Null when an e-mail may go out now, as far as these requests say. */
export function nextEmailAt(requests: VoiceRequest[]): string | null {
  const last = requests.find(({ email }) => email !== null)
  return last ? new Date(Date.parse(last.createdAt) + EMAIL_PAUSE_MS).toISOString() : null
}

function sampleOf(sample: VoiceSample): PersonVoiceSample {
  const isInPerson = sample.method === 'in_person'
  return {
    profileId: sample.id,
    status: 'approved',
    method: isInPerson ? 'in_person' : 'link',
    platform: (isInPerson && PLATFORMS.find((platform) => platform === sample.device)) || null,
    where: isInPerson ? null : sample.device === 'phone' ? 'phone' : 'calls',
    channel: sample.channel,
    at: sample.createdAt,
    expiresAt: keptUntil(sample),
    seconds: sample.seconds,
    matchCount: sample.matchCount,
    lastMatchedAt: sample.lastMatchedAt,
    hasSampleAudio: sample.objectKey !== null,
    hasConsentClip: sample.consentObjectKey !== null,
    preferred: sample.preferred,
  }
}

function requestedSample({ id, email, createdAt, expiresAt }: VoiceRequest): PersonVoiceSample {
  return {
    profileId: id,
    status: 'asked',
    method: 'link',
    platform: null,
    where: null,
    channel: email ? 'email' : 'link',
    at: createdAt,
    expiresAt,
    seconds: null,
    matchCount: 0,
    lastMatchedAt: null,
    hasSampleAudio: false,
    hasConsentClip: false,
    preferred: false,
  }
}
