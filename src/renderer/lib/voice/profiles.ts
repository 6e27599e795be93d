/** The user's voice state as the service sends it, read so that whatever it leaves out counts as off. */

import {
  type FurtherVoiceSample,
  type KeptVoice,
  type OwnVoiceSample,
  VOICE_CONSENT_V1_VERSION,
  VOICE_CONSENT_V3_VERSION,
  VOICE_CONSENT_VERSION,
  type VoiceDeviceClass,
  type VoiceProfiles,
} from '@shared/cloud/voices'
import { isNonEmptyText, isRecord, textOr } from '@shared/json'
import { collapseSpaces } from '@shared/summary/answer-text'

/** This computer, in every request that says where a sample was recorded. */
export const VOICE_DEVICE_CLASS: VoiceDeviceClass = 'computer'

/**
 * Counted in code points, since the word is spread into an array before it is cut.
 */
const MOST_NAME_LETTERS = 80
/** What services store as the name of somebody who gave none. */
const PLACEHOLDER_NAMES = new Set(['user', 'guest', 'unknown', 'anonymous', 'new user', 'no name'])

/** A sample as a list shows it. The main one stands first, the others from the newest on. */
export interface OwnSampleRow {
  id: string
  main: boolean
  source: 'device' | 'recording'
  createdAt: string
  lastMatchedAt: string | null
  /**
   * Null both when the sample names no device and when what it names is not a text with content.
   */
  deviceClass: VoiceDeviceClass | null
  inputLabel: string | null
  matchCount: number | null
  seconds: number | null
  hasSampleAudio: boolean
}

/**
 * Every field is unknown, so each has to be checked before it goes into a typed result.
 */
type Reply = Record<string, unknown>

/**
 * A body that is no record is read as an empty one, which gives no own voice, empty `people` and
 * `named`, and every switch off. Optional keys are added only when their value has the right type,
 * so a missing key stays distinct from a given one. `useOwnerFirstName` relies on this: a null
 * `ownerFirstName` is final, while a missing one makes it look at the profile.
 */
export function readVoiceProfiles(body: unknown): VoiceProfiles {
  const reply = isRecord(body) ? body : {}
  const enabled = reply.enabled === true
  const askEnabled = reply.askEnabled === true
  const { ownerFirstName, multiDevice, sharedWith, selfSamples } = reply
  return {
    enabled,
    ...(enabled && reply.unnamedVoices === true && { unnamedVoices: true }),
    askEnabled,
    askEmailEnabled: askEnabled && reply.askEmailEnabled === true,
    inPersonEnabled: reply.inPersonEnabled === true,
    consentVersion: selfConsentVersionFrom(reply),
    ...((typeof ownerFirstName === 'string' || ownerFirstName === null) && { ownerFirstName }),
    self: readSelf(reply.self),
    ...(Array.isArray(selfSamples) && { selfSamples: readSelfSamples(selfSamples) }),
    ...(typeof multiDevice === 'boolean' && { multiDevice }),
    people: Array.isArray(reply.people) ? (reply.people as KeptVoice[]) : [],
    ...(Array.isArray(sharedWith) && { sharedWith }),
    named: Array.isArray(reply.named) ? reply.named : [],
  }
}

/** The newest words that this application can show. */
function selfConsentVersionFrom({ consentVersions, consentVersion }: Reply): string {
  const known = Array.isArray(consentVersions) ? consentVersions : []
  // The order of this array decides, not the order in the reply. If the service lists both
  // versions, the V3 one is taken; if it lists neither, its single `consentVersion` counts, and
  // after that V1.
  const listed = [VOICE_CONSENT_V3_VERSION, VOICE_CONSENT_VERSION].find((version) => known.includes(version))
  return listed ?? (isNonEmptyText(consentVersion) ? consentVersion : VOICE_CONSENT_V1_VERSION)
}

export function readSelfSamples(samples: readonly unknown[]): FurtherVoiceSample[] {
  return samples.flatMap((sample) => {
    const read = readSelf(sample)
    // `readSelf` has already refused anything that is no record; the second check is there to
    // narrow the type for `sample.source`.
    if (!read || !isRecord(sample)) return []
    return {
      ...read,
      source: sample.source === 'recording' ? 'recording' : 'device',
    }
  })
}

/** Any device that is no phone counts as a computer. */
function readDeviceClass(value: unknown): VoiceDeviceClass | null {
  if (!isNonEmptyText(value)) return null
  // 'tablet', for example, becomes 'computer'.
  return value === 'phone' ? 'phone' : 'computer'
}

/**
 * Without an id there is no sample at all, whereas missing dates are filled in with an empty text
 * or null.
 */
function readSelf(sample: unknown): OwnVoiceSample | null {
  if (!isRecord(sample) || !isNonEmptyText(sample.id)) return null
  return {
    id: sample.id,
    createdAt: textOr(sample.createdAt, ''),
    lastMatchedAt: textOr(sample.lastMatchedAt, null),
    ...('deviceClass' in sample && { deviceClass: readDeviceClass(sample.deviceClass) }),
    ...readOwnSampleFacts(sample),
  }
}

function readOwnSampleFacts({ inputLabel, matchCount, seconds, hasSampleAudio }: Reply) {
  const label = textOr(inputLabel, '').trim()
  // A count of 2.7 becomes 2 and one of -3 becomes 0. A label made of spaces is left out.
  return {
    ...(label && { inputLabel: label }),
    ...(isFiniteNumber(matchCount) && { matchCount: Math.max(0, Math.floor(matchCount)) }),
    ...(isFiniteNumber(seconds) && { seconds }),
    ...(hasSampleAudio === true && { hasSampleAudio }),
  }
}

export function ownSampleRows({ self, selfSamples = [] }: Pick<VoiceProfiles, 'self' | 'selfSamples'>): OwnSampleRow[] {
  // Without a main sample the further ones are not listed either, so `ownSampleCount` is 0 then.
  if (!self) return []
  // `toSorted` copies, so the list inside the cached profiles keeps its order. An empty
  // `createdAt` ends up last.
  const newestFirst = selfSamples.toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
  // The defaults stand before the spread so that a sample's own values win; `hasSampleAudio`
  // stands after it because it must end up a boolean.
  return [{ ...self, main: true, source: 'device' as const }, ...newestFirst].map((sample) => ({
    main: false,
    deviceClass: null,
    inputLabel: null,
    matchCount: null,
    seconds: null,
    ...sample,
    hasSampleAudio: sample.hasSampleAudio === true,
  }))
}

export function ownSampleCount(profiles: Pick<VoiceProfiles, 'self' | 'selfSamples'>): number {
  return ownSampleRows(profiles).length
}

/** Each kind once. */
export function ownVoiceDeviceClasses(profiles: Pick<VoiceProfiles, 'self' | 'selfSamples'>): VoiceDeviceClass[] {
  // Null device classes turn into empty lists, which `flatMap` drops.
  return [...new Set(ownSampleRows(profiles).flatMap(({ deviceClass }) => deviceClass ?? []))]
}

/**
 * The names are tried in the order given: 'New User' followed by 'Ana Lee' gives 'Ana'.
 */
export function firstNameFromProfile(...names: unknown[]): string | null {
  for (const name of names) {
    const candidate = typeof name === 'string' ? collapseSpaces(name) : ''
    // The whole name is compared, so 'Guest Lee' is not a placeholder and gives 'Guest'.
    if (candidate.includes('@') || PLACEHOLDER_NAMES.has(candidate.toLowerCase())) continue
    const [first = ''] = candidate.split(' ')
    const word = [...first].slice(0, MOST_NAME_LETTERS).join('')
    // A first word without a letter, as in '123 Ana', leads to the next name and not to the next
    // word.
    if (/\p{L}/u.test(word)) return word
  }
  return null
}

function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}
