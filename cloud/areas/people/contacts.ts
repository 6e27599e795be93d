/** The mail address of a person, and the company that follows from it. */

import type { User } from '@cloud/areas/account/users'
import { listShareSuggestions } from '@cloud/areas/sharing/sharing'
import type { Store } from '@cloud/store/store'
import type { PersonCompany, PersonContact, PersonEmailCandidate, PersonEmailOption } from '@shared/cloud/people'
import type { ShareSuggestion } from '@shared/cloud/sharing'
import { foldWords } from '@shared/text/fold'
import type { Directory, Guest, Person } from './directory'

const MOST_OPTIONS = 50

/** Addresses there say nothing about a company. */
const PUBLIC_MAIL =
  /^((gmail|googlemail|icloud|me|mac|aol|protonmail|qq|163|126|naver)\.com|(outlook|hotmail|live|yahoo|gmx|yandex)(\.\w{2,3}){1,2}|web\.de|t-online\.de|mail\.ru|proton\.me)$/

let collator: Intl.Collator | undefined

/** Made at the first use: its data would hold up the start of the service. */
export function compareNames(a: string, b: string): number {
  collator ??= new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })
  return collator.compare(a, b)
}

const NO_CONTACT: PersonContact = { email: null, state: null, source: null, meetings: 0, candidates: [] }

/** The address that the user confirmed, else the only one that stands beside the name in invitations. */
export function contactOf(person: Person): PersonContact {
  const { decided, invitedAs } = person
  const confirmed = [...decided].find(([, decision]) => decision === 'confirm')?.[0]
  if (confirmed) {
    const meetings = invitationsWith(person).get(confirmed) ?? 0
    return { ...NO_CONTACT, email: confirmed, state: 'confirmed', source: 'you', meetings }
  }
  const named = undecided(invitedAs)
  if (named.length === 1) return { ...NO_CONTACT, ...named[0], state: 'invited', source: 'invites' }
  return { ...NO_CONTACT, candidates: named.length > 0 ? named : undecided(addressesLikeName(person)) }

  function undecided(counts: Map<string, number>): PersonEmailCandidate[] {
    const open = [...counts].filter(([email]) => !decided.has(email))
    return open.map(([email, meetings]) => ({ email, meetings })).sort((a, b) => b.meetings - a.meetings)
  }
}

/** Of the people in view, by name. */
export function listCompanies(directory: Directory, people: Iterable<Person> = directory.people.values()) {
  const companies = new Map<string, PersonCompany>()
  for (const person of people) {
    const company = companyOf(directory, person)
    if (company) companies.set(company.key, company)
  }
  return [...companies.values()].sort((a, b) => compareNames(a.name, b.name))
}

export function companyOf(directory: Directory, person: Person, { email } = contactOf(person)): PersonCompany | null {
  const domain = email?.split('@')[1] ?? ''
  const key = person.companyKey ?? (PUBLIC_MAIL.test(domain) ? '' : domain)
  return key === '' ? null : { key, name: companyName(directory, key) }
}

/** "ferreira-steel.co.uk" is called "Ferreira Steel" until the user renames it. */
function companyName({ companyNames }: Pick<Directory, 'companyNames'>, key: string): string {
  const domain = key.replace(/(\.(co|com|org|net|ac|gov|edu))?\.[^.]+$/, '')
  const name = domain.split('.').at(-1) || key
  return companyNames.get(key) ?? name.replace(/(^|-)(.)/gu, (_, dash, letter) => (dash && ' ') + letter.toUpperCase())
}

/** The addresses of the user's invitations and shares. Those that were seen with the person come first. */
export function listEmailOptions(
  store: Store,
  userId: string,
  { meetings }: Directory,
  person: Person,
): PersonEmailOption[] {
  const options = new Map<string, PersonEmailOption>()
  const option = (email: string, name: string | null) => {
    const known = options.get(email) ?? { email, name: '', withPerson: 0, invites: 0, shares: 0 }
    options.set(email, known)
    known.name ||= name ?? ''
    return known
  }
  for (const { guests } of meetings) for (const { email, name } of guests) if (email) option(email, name).invites++
  for (const [email, count] of invitationsWith(person)) option(email, null).withPerson = count
  for (const { email, name, shares } of listShares(store, userId)) option(email, name).shares = shares
  return [...options.values()]
    .sort((a, b) => b.withPerson - a.withPerson || b.invites + b.shares - a.invites - a.shares)
    .slice(0, MOST_OPTIONS)
}

/** The people with whom the user has shared, the latest first, then the others whose address is known. */
export function suggestRecipients(store: Store, user: User, { people, photos }: Directory): ShareSuggestion[] {
  const suggestions = new Map(listShareSuggestions(store, user.id).map((shared) => [shared.email, shared]))
  for (const person of people.values()) {
    const { email } = contactOf(person)
    if (!email || email === user.email || person.hidden) continue
    suggestions.set(email, { photoUrl: photos.get(email) ?? null, ...suggestions.get(email), email, name: person.name })
  }
  return [...suggestions.values()]
}

/** A guest is called as People calls them, also where the invitation has the address alone. */
export function createGuestNamer({ people, resolve }: Directory): (guest: Guest) => string | null {
  const nameOfEmail = new Map(
    [...people.values()].flatMap((person) => {
      const { email } = contactOf(person)
      return email ? [[email, person.name]] : []
    }),
  )
  return ({ name, email }) => {
    if (name === null) return nameOfEmail.get(email ?? '') ?? null
    return people.get(resolve(name))?.name ?? name
  }
}

/** In how many of the person's meetings each address was invited. */
function invitationsWith({ meetings }: Person): Map<string, number> {
  const counts = new Map<string, number>()
  for (const { guests } of meetings) {
    for (const { email } of guests) if (email) counts.set(email, (counts.get(email) ?? 0) + 1)
  }
  return counts
}

/** An invitation often has the address alone: "bo.lind@example.com" may be the Bo Lind who spoke in that meeting. */
function addressesLikeName(person: Person): Map<string, number> {
  const [first, ...more] = person.key.split(' ')
  const withoutName = person.meetings.flatMap(({ guests }) => guests.filter(({ name }) => name === null))
  const isLikely = (email: string) => {
    const [start, ...rest] = foldWords(email.replace(/@.*/, '').replaceAll('.', ' ')).split(' ')
    return start === first && (rest.length === 0 || more.length === 0 || rest.at(-1)?.[0] === more.at(-1)?.[0])
  }
  const likely = new Set(withoutName.flatMap(({ email }) => (email && isLikely(email) ? [email] : [])))
  return new Map([...invitationsWith(person)].filter(([email]) => likely.has(email)))
}

function listShares(store: Store, userId: string) {
  return store.all<{ email: string; name: string | null; shares: number }>(
    `SELECT recipient.email, coalesce(display_name, full_name) AS name, count(*) AS shares
     FROM transcript_recipients AS recipient
     JOIN transcripts ON transcripts.id = transcript_id
     JOIN work_sessions AS session ON session.id = session_id
     LEFT JOIN users ON users.email = recipient.email
     WHERE user_id = ? GROUP BY recipient.email`,
    userId,
  )
}
