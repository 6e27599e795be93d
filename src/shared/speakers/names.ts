/** The names that people give to speaker labels, as a transcript stores them in `speakerNames`. */
import { isRecord } from '../json'
import { foldWords } from '../text/fold'
import { isPlaceholderName, speakerNameKey, withoutConnection } from './labels'

/** Keyed by `speakerNameKey`. */
export type SpeakerNames = Record<string, string>

export const SPEAKER_NAMES_MAX_ENTRIES = 200
export const SPEAKER_NAME_MAX_LENGTH = 120

/** The name on one line and within the length limit. Empty when the value holds none. */
export function cleanSpeakerName(value: unknown): string {
  if (typeof value !== 'string') return ''
  const oneLine = value.replace(/[\s\p{Cc}]+/gu, ' ').trim()
  return [...oneLine].slice(0, SPEAKER_NAME_MAX_LENGTH).join('').trimEnd()
}

export function sameSpeakerName(a: string, b: string): boolean {
  return cleanSpeakerName(a).toLowerCase() === cleanSpeakerName(b).toLowerCase()
}

/** Whether a speaker has the user's name: the whole of it, or the first alone. */
export function isOwnSpeakerName(
  name: string | null | undefined,
  user: { display_name?: string | null; full_name?: string | null } | null,
): boolean {
  const given = foldWords(name ?? '')
  const ownNames = [user?.display_name, user?.full_name].map((own) => foldWords(own ?? ''))
  return given !== '' && ownNames.some((own) => own === given || own.split(' ')[0] === given)
}

export function readSpeakerNames(stored: unknown): SpeakerNames {
  if (!isRecord(stored)) return {}
  const entries = Object.entries(stored)
    .map(([label, name]) => [speakerNameKey(label), cleanSpeakerName(name)] as const)
    .filter(([key, name]) => key !== '' && name !== '')
  return Object.fromEntries(entries.slice(0, SPEAKER_NAMES_MAX_ENTRIES))
}

/** A blank name clears the label's name. */
export function withSpeakerName(names: SpeakerNames | undefined, label: string, name: string): SpeakerNames {
  return readSpeakerNames({ ...readSpeakerNames(names), [speakerNameKey(label)]: name })
}

export function speakerNameFor(names: SpeakerNames | undefined, label: string | null | undefined): string | undefined {
  return names?.[speakerNameKey(label)]
}

export type ListedSpeakers = readonly { label: string; displayName: string | null }[]

/** Of a transcript that lists its speakers. */
export function namesOfSpeakers(speakers: ListedSpeakers): SpeakerNames {
  const named = speakers.filter(({ displayName, label }) => displayName && !isPlaceholderName(displayName, label))
  return readSpeakerNames(Object.fromEntries(named.map(({ label, displayName }) => [label, displayName])))
}

/**
 * For what a model wrote about that transcript: it read `0:B` as "Speaker B". A letter that two connections gave counts
 * only when both speakers have the same name.
 */
export function namesInWriting(speakers: ListedSpeakers): SpeakerNames {
  const lettered = speakers.map(({ label, displayName }) => ({ label: withoutConnection(label), displayName }))
  const names = namesOfSpeakers(lettered)
  for (const { label, displayName } of lettered) {
    const key = speakerNameKey(label)
    if (names[key] !== cleanSpeakerName(displayName)) delete names[key]
  }
  return names
}

/** For a summary that a model wrote before "Speaker B" had a name. */
export function nameSpeakersInText(text: string, names: SpeakerNames): string
export function nameSpeakersInText(text: string | null | undefined, names: SpeakerNames): string | null
export function nameSpeakersInText(text: string | null | undefined, names: SpeakerNames): string | null {
  return text?.replace(/\bSpeaker [A-Z]{1,2}\b/g, (label) => speakerNameFor(names, label) ?? label) ?? null
}

/** The same for all texts of a list, such as that of the chapters. */
export function nameSpeakersInList<Item extends object>(items: readonly Item[], names: SpeakerNames): Item[] {
  const named = (value: unknown) => (typeof value === 'string' ? nameSpeakersInText(value, names) : value)
  return items.map(
    (item) => Object.fromEntries(Object.entries(item).map(([key, value]) => [key, named(value)])) as Item,
  )
}
