/*
 * Builds what the API says about one person, from the directory already in memory plus, for the
 * detail, one query for action items. The detail extends the summary, so both agree on contact,
 * company and voice. Promises are sorted by matching their owner's name, and a merge is suggested
 * only when a first name leads to exactly one full name.
 */
import type { User } from '@cloud/areas/account/users'
import { parseActionItems, parseSpeakers } from '@cloud/areas/transcripts/stored-content'
import type { KnownVoice } from '@cloud/areas/voices/store/person-voices'
import type { Store } from '@cloud/store/store'
import type {
  PersonActionItem,
  PersonDetail,
  PersonMergeSuggestion,
  PersonRef,
  PersonSummary,
} from '@shared/cloud/people'
import { nameSpeakersInList, namesInWriting } from '@shared/speakers/names'
import { isShortFormOf } from '@shared/speakers/person-names'
import { foldWords } from '@shared/text/fold'
import { companyOf, contactOf } from './contacts'
import { type Directory, type Meeting, type Person, pairOf } from './directory'

/** A recording's action items are stored behind all its words, so one reply reads only so many. */
const RECORDINGS_IN_DETAIL = 100

/**
 * Copies the two fields by hand, so a whole Person can be passed without its meetings ending up in
 * the reply.
 */
export const refOf = ({ key, name }: PersonRef): PersonRef => ({ key, name })

export function summaryOf(directory: Directory, person: Person): PersonSummary {
  const contact = contactOf(person)
  // Several recordings can be filed in the same collection, so the Map below keeps one entry for
  // each id.
  const filedIn = person.meetings.flatMap(({ sessionId }) => directory.collections.get(sessionId) ?? [])
  const collections = [...new Map(filedIn.map((collection) => [collection.id, collection])).values()]
  return {
    ...refOf(person),
    aliases: person.aliases,
    recordingCount: person.meetings.length,
    totalSeconds: person.meetings.reduce((total, { seconds }) => total + seconds, 0),
    lastMetAt: person.meetings[0]?.date ?? null,
    collections,
    collectionCount: collections.length,
    email: contact.email,
    photoUrl: directory.photos.get(contact.email ?? '') ?? null,
    company: companyOf(directory, person, contact),
    hidden: person.hidden,
    notPerson: person.notPerson,
    contact,
    voice: voicesOf(directory, person)[0]?.summary ?? null,
  }
}

/** Somebody with two names may have a voice under each. */
function voicesOf({ voices }: Directory, { key, aliases }: Person): KnownVoice[] {
  // The person's own key comes before the aliases, so the summary, which takes the first voice,
  // prefers the one under the current name.
  return [key, ...aliases.map((alias) => alias.key)].flatMap((name) => voices.get(name) ?? [])
}

export function detailOf(store: Store, user: User, directory: Directory, person: Person): PersonDetail {
  // Everything read from the store is limited to this slice, and the same flag marks both the
  // recordings and the promises as cut short. The counts in the summary still cover all meetings.
  const shown = person.meetings.slice(0, RECORDINGS_IN_DETAIL)
  const recordingsTruncated = person.meetings.length > shown.length
  return {
    ...summaryOf(directory, person),
    firstMetAt: person.meetings.at(-1)?.date ?? null,
    recordings: shown.map(({ id, name, date }) => ({ id, name, date })),
    recordingsTruncated,
    actionItems: { ...readPromises(store, user, person, shown), truncated: recordingsTruncated },
    notSame: [...directory.people.keys()].filter((key) => directory.notSame.has(pairOf(key, person.key))),
    mergeSuggestions: suggestMerges(directory, person),
    voiceSamples: voicesOf(directory, person).flatMap(({ samples }) => samples),
  }
}

/** What is still to be done from these meetings: by the person, and by the user. */
function readPromises(store: Store, user: User, person: Person, meetings: Meeting[]) {
  // Aliases count as well, since an action item may name the person as they were called before a
  // merge.
  const theirNames = [person, ...person.aliases].map(({ name }) => name)
  const ownNames = [user.display_name, user.full_name].filter((name) => name !== null)
  const dates = new Map(meetings.map(({ id, date }) => [id, date]))
  const rows = store.all<{ id: string; items: string; speakers: string }>(
    `SELECT transcript_id AS id, action_items_json AS items, speakers_json AS speakers
     FROM transcript_contents JOIN transcripts ON transcripts.id = transcript_id
     WHERE transcript_id IN (SELECT value FROM json_each(?))`,
    JSON.stringify([...dates.keys()]),
  )
  const promises: Record<'theirs' | 'yours', PersonActionItem[]> = { theirs: [], yours: [] }
  for (const { id, items, speakers } of rows) {
    // Speaker names are put in before owners are compared, so an item owned by 'Speaker A' can
    // match the person behind that label.
    const named = nameSpeakersInList(parseActionItems(items), namesInWriting(parseSpeakers(speakers)))
    for (const { key, action, owner, due, done } of named) {
      // The person is tried first, so an owner who fits both the person and the user is listed
      // once, under theirs. An owner who fits neither is left out.
      const side = isOneOf(theirNames, owner) ? 'theirs' : isOneOf(ownNames, owner) ? 'yours' : null
      if (side && !done) promises[side].push({ key, action, due, recording: { id, date: dates.get(id) ?? '' } })
    }
  }
  return promises
}

/** In notes a first name is often enough. */
function isOneOf(names: string[], owner: string | null): boolean {
  const written = foldWords(owner ?? '')
  const isName = (name: string) =>
    foldWords(name) === written || foldWords(name).split(' ')[0] === written || isShortFormOf(written, name)
  // An item without an owner folds to '' and must match nobody.
  return written !== '' && names.some(isName)
}

/** Somebody known by a first name alone may be the one full name that they share meetings with. */
function suggestMerges(directory: Directory, person: Person): PersonMergeSuggestion[] {
  // Works from either side: 'priya' and 'priya nair' both start at the entry 'priya' and get the
  // same suggestion. Anybody else whose first name is Priya gets none.
  const [firstName = ''] = person.key.split(' ')
  const short = directory.people.get(firstName)
  const full = short && findFullName(directory, short)
  if (!short || !full || (short !== person && full.person !== person)) return []
  return [{ from: refOf(short), into: refOf(full.person), sharedMeetings: full.sharedMeetings }]
}

function findFullName({ people, notSame }: Directory, short: Person) {
  const ids = new Set(short.meetings.map(({ id }) => id))
  // The space after the key keeps 'priya' from matching 'priyanka rao'. Two full names that share
  // meetings with the short one are a tie, and then nothing is offered.
  const found = [...people.values()]
    .filter(({ key, hidden }) => key.startsWith(`${short.key} `) && !hidden && !notSame.has(pairOf(key, short.key)))
    .map((person) => ({ person, sharedMeetings: person.meetings.filter(({ id }) => ids.has(id)).length }))
    .filter(({ sharedMeetings }) => sharedMeetings > 0)
  return found.length === 1 ? found[0] : undefined
}
