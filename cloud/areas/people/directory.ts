/** Who is in a user's recordings: one entry for each person, however their name was written. */

import { parseSpeakers } from '@cloud/areas/transcripts/stored-content'
import { type KnownVoice, readPersonVoices } from '@cloud/areas/voices/store/person-voices'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import type { PersonAlias, PersonCollection, PersonEmailDecision, PersonRef } from '@shared/cloud/people'
import { groupBy } from '@shared/group-by'
import { attendeeAddress, attendeeName, peopleAttendees } from '@shared/speakers/attendees'
import { namesOfSpeakers } from '@shared/speakers/names'
import { foldWords } from '@shared/text/fold'

/** Somebody whom an invitation names. */
export interface Guest {
  name: string | null
  email: string | null
}

export interface Meeting {
  id: string
  sessionId: string
  name: string
  date: string
  seconds: number
  /** The speakers who have a name. */
  speakers: string[]
  guests: Guest[]
}

export interface Person extends PersonRef {
  aliases: PersonAlias[]
  /** Newest first. */
  meetings: Meeting[]
  /** The addresses beside this person's name in invitations, with the number of meetings. */
  invitedAs: Map<string, number>
  /** Null while the mail address tells the company, and empty for somebody without one. */
  companyKey: string | null
  hidden: boolean
  notPerson: boolean
  /** What the user decided about addresses, for any of the person's names. */
  decided: Map<string, PersonEmailDecision>
}

export interface Directory {
  people: Map<string, Person>
  meetings: Meeting[]
  companyNames: Map<string, string>
  /** Pairs that the user keeps apart, as `pairOf` writes them. */
  notSame: Set<string>
  /** Other suggestions that the user turned down, each as its kind and the person's key. */
  dismissed: Set<string>
  /** By the id of the session. */
  collections: Map<string, PersonCollection[]>
  /** Of those who have an account, by their address. */
  photos: Map<string, string>
  /** By the key of a name. */
  voices: Map<string, KnownVoice>
  /** The key of the person whom a key or a typed name means, whether or not a recording knows them. */
  resolve(name: string): string
}

interface AliasRow extends PersonAlias {
  personName: string
}

interface FactsRow {
  key: string
  givenName: string | null
  companyKey: string | null
  hidden: number
  notPerson: number
}

interface EmailRow {
  key: string
  email: string
  decision: PersonEmailDecision
}

type MeetingNames = Pick<Meeting, 'speakers' | 'guests'>

interface LastRead {
  userId: string
  /** The store's count of changes at that time. */
  changes: number
  directory: Directory
  /** By the stored text of a recording's names. Reading those of 10,000 recordings takes a second. */
  names: Map<string, MeetingNames>
}

const lastReads = new WeakMap<Store, LastRead>()

export function readDirectory(store: Store, userId: string): Directory {
  const { changes } = store.one<{ changes: number }>('SELECT total_changes() AS changes')
  const last = lastReads.get(store)
  if (last?.userId === userId && last.changes === changes) return last.directory
  const names = new Map<string, MeetingNames>()
  const meetings = listMeetings(store, userId, (stored) => {
    const read = names.get(stored.key) ?? last?.names.get(stored.key) ?? readNames(stored)
    names.set(stored.key, read)
    return read
  })
  const directory = buildDirectory(store, userId, meetings)
  lastReads.set(store, { userId, changes, directory, names })
  return directory
}

/** An attendee is written as in a calendar: "Ann Berg <ann@example.com>", or the name or the address alone. */
export function guestsOf(attendees: readonly string[]): Guest[] {
  return peopleAttendees(attendees).map((attendee) => ({
    name: attendeeName(attendee),
    email: attendeeAddress(attendee),
  }))
}

/** One text for two people, in either order. */
export function pairOf(a: string, b: string): string {
  return [a, b].sort().join('\0')
}

function buildDirectory(store: Store, userId: string, meetings: Meeting[]): Directory {
  const aliases = listAliases(store, userId)
  const rootOf = createRootFinder(aliases)
  const aliasesOf = groupBy(aliases, ({ key }) => rootOf(key))
  const emails = listEmailDecisions(store, userId)
  const emailsOf = groupBy(emails, ({ key }) => key)
  const facts = new Map(listFacts(store, userId).map((row) => [row.key, row]))
  const voices = readPersonVoices(store, userId)
  const known = countMeetings(meetings, rootOf, emails)
  // Whoever was added with their voice is on People before any recording knows them.
  for (const [key, { name }] of voices) {
    const root = rootOf(key)
    if (!known.has(root)) known.set(root, { meetings: [], invitedAs: new Map(), spellings: new Map([[name, 1]]) })
  }

  const people = new Map<string, Person>()
  for (const [key, { spellings, ...met }] of known) {
    const own = aliasesOf.get(key) ?? []
    const keys = [key, ...own.map((alias) => alias.key)]
    const said = facts.get(key)
    const decided: Person['decided'] = new Map()
    for (const { email, decision } of keys.flatMap((each) => emailsOf.get(each) ?? [])) {
      if (!decided.has(email)) decided.set(email, decision)
    }
    const keptName = own.find(({ personKey }) => personKey === key)?.personName
    people.set(key, {
      ...met,
      key,
      name: said?.givenName ?? commonest(spellings) ?? keptName ?? key,
      aliases: own.map((alias) => ({ key: alias.key, personKey: key, name: alias.name, createdAt: alias.createdAt })),
      companyKey: keys.map((each) => facts.get(each)?.companyKey ?? null).find((each) => each !== null) ?? null,
      hidden: said?.hidden === 1,
      notPerson: said?.notPerson === 1,
      decided,
    })
  }
  return {
    people,
    meetings,
    companyNames: readCompanyNames(store, userId),
    ...readRefusals(store, userId),
    collections: readCollections(store, userId),
    photos: readPhotos(store),
    voices,
    resolve: (name) => rootOf(foldWords(name)),
  }
}

interface Met extends Pick<Person, 'meetings' | 'invitedAs'> {
  /** How recordings write the name, with how many do. */
  spellings: Map<string, number>
}

/** By the person's key. A guest without a name counts once somebody's address is confirmed to be theirs. */
function countMeetings(meetings: Meeting[], rootOf: (key: string) => string, emails: EmailRow[]): Map<string, Met> {
  const confirmed = emails.filter(({ decision }) => decision === 'confirm')
  const ownerOf = new Map(confirmed.map(({ email, key }) => [email, key]))
  const keyOfName = new Map<string, string>()
  const people = new Map<string, Met>()
  for (const meeting of meetings) {
    for (const { name, email } of [...meeting.speakers.map((name) => ({ name, email: null })), ...meeting.guests]) {
      const key = name === null ? ownerOf.get(email ?? '') : foldOnce(name)
      if (key) add(meeting, key, name, email)
    }
  }
  return people

  function foldOnce(name: string): string {
    const key = keyOfName.get(name) ?? foldWords(name)
    keyOfName.set(name, key)
    return key
  }

  function add(meeting: Meeting, key: string, name: string | null, email: string | null): void {
    const root = rootOf(key)
    const person: Met = people.get(root) ?? { meetings: [], invitedAs: new Map(), spellings: new Map() }
    people.set(root, person)
    if (person.meetings.at(-1) !== meeting) person.meetings.push(meeting)
    if (name && key === root) countOne(person.spellings, name)
    if (name && email) countOne(person.invitedAs, email)
  }
}

function createRootFinder(aliases: AliasRow[]): (key: string) => string {
  const nextOf = new Map(aliases.map(({ key, personKey }) => [key, personKey]))
  return (key) => {
    let root = key
    // No change makes a circle of aliases. Should the store hold one all the same, this still ends.
    for (let step = 0; step < aliases.length; step++) {
      const next = nextOf.get(root)
      if (next === undefined) break
      root = next
    }
    return root
  }
}

interface StoredNames {
  key: string
  speakers: string
  attendees: string
}

function readNames({ speakers, attendees }: StoredNames): MeetingNames {
  return {
    speakers: Object.values(namesOfSpeakers(parseSpeakers(speakers))),
    guests: guestsOf(parseTexts(attendees)),
  }
}

function listMeetings(store: Store, userId: string, read: (stored: StoredNames) => MeetingNames): Meeting[] {
  return store
    .all<Omit<Meeting, 'speakers' | 'guests'> & { speakers: string; attendees: string }>(
      `SELECT transcripts.id, session.id AS sessionId, name, created_at AS date, coalesce(duration_sec, 0) AS seconds,
              speakers_json AS speakers, attendees_json AS attendees
       FROM work_sessions AS session JOIN transcripts ON transcripts.session_id = session.id
       WHERE user_id = ? AND deleted_at IS NULL AND sync_scope NOT IN ('private', 'local')
       ORDER BY created_at DESC, session.id DESC`,
      userId,
    )
    .map(({ speakers, attendees, ...meeting }) => ({
      ...meeting,
      ...read({ key: `${speakers}\n${attendees}`, speakers, attendees }),
    }))
}

function listAliases(store: Store, userId: string): AliasRow[] {
  return store.all(
    `SELECT key, name, person_key AS personKey, person_name AS personName, created_at AS createdAt
     FROM person_aliases WHERE user_id = ? ORDER BY created_at, key`,
    userId,
  )
}

function listFacts(store: Store, userId: string): FactsRow[] {
  return store.all(
    `SELECT key, given_name AS givenName, company_key AS companyKey, hidden, not_person AS notPerson
     FROM person_facts WHERE user_id = ?`,
    userId,
  )
}

function listEmailDecisions(store: Store, userId: string): EmailRow[] {
  return store.all('SELECT key, email, decision FROM person_emails WHERE user_id = ?', userId)
}

function readCompanyNames(store: Store, userId: string): Map<string, string> {
  const rows = store.all<PersonRef>('SELECT key, name FROM person_companies WHERE user_id = ?', userId)
  return new Map(rows.map(({ key, name }) => [key, name]))
}

function readRefusals(store: Store, userId: string): Pick<Directory, 'notSame' | 'dismissed'> {
  const sql = 'SELECT kind, key, other_key AS other FROM person_refusals WHERE user_id = ?'
  const rows = store.all<{ kind: string; key: string; other: string }>(sql, userId)
  return {
    notSame: new Set(rows.filter(({ other }) => other).map(({ key, other }) => pairOf(key, other))),
    dismissed: new Set(rows.filter(({ other }) => !other).map(({ kind, key }) => `${kind} ${key}`)),
  }
}

function readCollections(store: Store, userId: string): Directory['collections'] {
  const rows = store.all<PersonCollection & { sessionId: string }>(
    `SELECT session_id AS sessionId, id, name, color
     FROM collections JOIN collection_members ON collection_id = id
     WHERE user_id = ? AND deleted_at IS NULL`,
    userId,
  )
  return new Map(
    [...groupBy(rows, ({ sessionId }) => sessionId)].map(([sessionId, filed]) => [
      sessionId,
      filed.map(({ id, name, color }) => ({ id, name, color })),
    ]),
  )
}

function readPhotos(store: Store): Map<string, string> {
  const sql = 'SELECT email, avatar_url AS url FROM users WHERE avatar_url IS NOT NULL'
  return new Map(store.all<{ email: string; url: string }>(sql).map(({ email, url }) => [email, url]))
}

function countOne(counts: Map<string, number>, text: string): void {
  counts.set(text, (counts.get(text) ?? 0) + 1)
}

/** Of those that are equally common, the one that was counted first. */
function commonest(counts: Map<string, number>): string | undefined {
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0]
}
