/** The people of the account. A change counts only once the reply repeats it. */

import { APIError, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type { CalendarMatchAnswer, CalendarMatchDecided, CalendarMatchReview } from '@shared/cloud/calendar'
import {
  type CompanyChoice,
  type NotSameReply,
  PEOPLE_PAGE_SIZE,
  type PeopleMerged,
  type PeoplePage,
  type PeopleSort,
  type PersonAlias,
  type PersonCompany,
  type PersonDetail,
  type PersonEmailDecision,
  type PersonEmailOption,
  type PersonEmailReply,
  type PersonRef,
  type PersonRename,
  type PersonSummary,
  type RecordingPerson,
  type RenamedPerson,
  type TidyDismissal,
  type TidySuggestion,
} from '@shared/cloud/people'
import { isNonEmptyText, isRecord, numberOr } from '@shared/json'

export type PeopleView = 'active' | 'hidden'

interface PeopleQuery {
  sort: PeopleSort
  cursor?: string | null
  company?: string | null
  view?: PeopleView
}

/** Whatever the reply holds, the page is complete. */
export async function listPeople({ sort, cursor, company, view }: PeopleQuery): Promise<PeoplePage> {
  const query = { sort, limit: PEOPLE_PAGE_SIZE, cursor, company, view: view === 'hidden' && view }
  const reply = await readJsonWithLimit<Partial<Record<keyof PeoplePage, unknown>>>(withQuery(apiPath`/people`, query))
  const total = numberOr(reply.total, 0)
  return {
    people: listOf<PersonSummary>(reply.people),
    total,
    matching: numberOr(reply.matching, total),
    hiddenCount: numberOr(reply.hiddenCount, 0),
    companies: listOf<PersonCompany>(reply.companies),
    nextCursor: isNonEmptyText(reply.nextCursor) ? reply.nextCursor : null,
  }
}

export async function getPerson(key: string): Promise<PersonDetail> {
  return (await readJsonWithLimit<{ person: PersonDetail }>(apiPath`/people/${key}`)).person
}

/** Null when the account knows nobody of this name, in whatever spelling. */
export async function findPersonByName(name: string): Promise<PersonRef | null> {
  try {
    const person = await getPerson(name)
    return { key: person.key, name: person.name }
  } catch (error) {
    if (error instanceof APIError && error.status === 404) return null
    throw error
  }
}

export async function mergePeople(from: string, into: string): Promise<PeopleMerged> {
  const reply = await sendJson<Partial<PeopleMerged>>('POST', apiPath`/people/merge`, { from, into })
  const { alias, person } = reply
  if (!alias?.key || !person?.key) throw notConfirmed('The merge was not confirmed')
  return { alias, person, alreadyMerged: reply.alreadyMerged === true }
}

/** Undoes a merge. */
export async function removePersonAlias(key: string): Promise<Omit<PersonAlias, 'createdAt'>> {
  const path = apiPath`/people/aliases/${key}`
  return (await sendJson<{ removed: Omit<PersonAlias, 'createdAt'> }>('DELETE', path)).removed
}

/** `key` may be a name as somebody typed it. */
export async function setPersonEmail(
  key: string,
  email: string,
  decision: PersonEmailDecision,
): Promise<PersonEmailReply> {
  const path = apiPath`/people/${key}/email`
  const reply = await sendJson<Partial<PersonEmailReply>>('PUT', path, { email, decision })
  const { personKey, contact = null } = reply
  if (!personKey) throw notConfirmed('The email change was not confirmed')
  return { personKey, email: reply.email ?? email, decision: reply.decision ?? decision, contact }
}

export async function getPersonEmailOptions(key: string): Promise<PersonEmailOption[]> {
  const path = apiPath`/people/${key}/email-options`
  return listOf((await readJsonWithLimit<{ options?: unknown }>(path)).options)
}

export async function setPeopleVisibility(
  keys: string[],
  state: Pick<PersonSummary, 'hidden' | 'notPerson'>,
): Promise<PersonSummary[]> {
  const reply = await sendJson<{ people?: unknown }>('POST', apiPath`/people/visibility`, { keys, ...state })
  const people = listOf<PersonSummary>(reply.people)
  if (people.length === 0) throw notConfirmed()
  return people
}

export async function renamePerson(key: string, rename: PersonRename): Promise<RenamedPerson> {
  const reply = await sendJson<Partial<RenamedPerson>>('PUT', apiPath`/people/${key}/name`, rename)
  const { personKey, name, renamedSpeakers = 0, recordings = 0 } = reply
  if (!personKey || !name) throw notConfirmed()
  return { personKey, name, renamedSpeakers, recordings }
}

export async function renameCompany(key: string, name: string): Promise<PersonCompany> {
  const company = await sendJson<PersonCompany>('PUT', apiPath`/people/companies/${key}`, { name })
  if (!company.name) throw notConfirmed()
  return company
}

export async function setPersonCompany(key: string, company: CompanyChoice) {
  const path = apiPath`/people/${key}/company`
  const reply = await sendJson<{ personKey?: string; company?: PersonCompany | null }>('PUT', path, { company })
  if (!reply.personKey) throw notConfirmed()
  return { personKey: reply.personKey, company: reply.company ?? null }
}

/** With `refuse` false they may be one person again. */
export async function setNotSamePerson(key: string, other: string, refuse: boolean): Promise<NotSameReply> {
  const reply = refuse
    ? await sendJson<Partial<NotSameReply>>('POST', apiPath`/people/${key}/not-same`, { other })
    : await sendJson<Partial<NotSameReply>>('DELETE', apiPath`/people/${key}/not-same/${other}`)
  if (!reply.personKey) throw notConfirmed()
  return { personKey: reply.personKey, otherKey: reply.otherKey ?? other, refused: reply.refused === true }
}

export async function getTidySuggestions(): Promise<TidySuggestion[]> {
  return listOf((await readJsonWithLimit<{ suggestions?: unknown }>(apiPath`/people/tidy/suggestions`)).suggestions)
}

export async function setTidyDismissal(dismissal: TidyDismissal): Promise<TidyDismissal> {
  const reply = await sendJson<Partial<TidyDismissal>>('POST', apiPath`/people/tidy/dismissals`, dismissal)
  if (!reply.key) throw notConfirmed()
  return { kind: reply.kind ?? dismissal.kind, key: reply.key, dismissed: reply.dismissed === true }
}

/** The people who were invited to a recorded meeting. */
export async function getRecordingPeople(transcriptId: string): Promise<RecordingPerson[]> {
  const path = apiPath`/people/in-recording/${transcriptId}`
  const { people } = await readJsonWithLimit<{ people?: unknown }>(path)
  return listOf<Record<string, unknown>>(people).flatMap(({ name, email }) =>
    isNonEmptyText(email) ? [{ name: isNonEmptyText(name) ? name : null, email }] : [],
  )
}

/** Which meetings of the calendar the user's recordings may have been. */
export function getCalendarMatches(): Promise<CalendarMatchReview> {
  return readJsonWithLimit(apiPath`/calendar-matches`)
}

export async function decideCalendarMatch(answer: CalendarMatchAnswer) {
  const reply = await sendJson<Partial<CalendarMatchDecided>>('POST', apiPath`/calendar-matches/decide`, answer)
  if (!reply.mediaId) throw notConfirmed('The answer was not confirmed')
  return { mediaId: reply.mediaId, decision: reply.decision ?? answer.decision }
}

/** Has the service match the recordings again. */
export function runCalendarMatch(): Promise<unknown> {
  return sendJson('POST', apiPath`/calendar-matches/run`)
}

function listOf<Row>(value: unknown): Row[] {
  return Array.isArray(value) ? value.filter(isRecord).map((row) => row as Row) : []
}

function notConfirmed(message = 'The change was not confirmed'): APIError {
  return new APIError(message, 200, 'NOT_CONFIRMED')
}
