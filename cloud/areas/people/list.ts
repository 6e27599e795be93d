/*
 * Turns the directory of people into one page of the list. The view (shown or hidden) and then the
 * company narrow it, each person left is reduced to a Position, and the chosen order sorts those.
 * A cursor is the last Position of a page written out as text, so the next request compares
 * against values and not against an index.
 */
import { invalid } from '@cloud/http/refusal'
import type { PeoplePage, PeopleSort } from '@shared/cloud/people'
import { parseJson } from '@shared/json'
import * as z from 'zod'
import { companyOf, compareNames, listCompanies } from './contacts'
import type { Directory, Person } from './directory'
import { summaryOf } from './replies'

interface PeopleQuery {
  sort: PeopleSort
  limit: number
  cursor?: string
  company?: string
  isHidden: boolean
}

/** A place in the list. It holds a person's values, so it stays good when people come and go meanwhile. */
const position = z.object({ key: z.string(), name: z.string(), count: z.number(), lastMetAt: z.string() })
type Position = z.infer<typeof position>

/**
 * The key settles equal names, so two people with different keys never tie and a cursor marks one
 * exact spot.
 */
const byName = (a: Position, b: Position) =>
  compareNames(a.name, b.name) || Number(a.key > b.key) - Number(a.key < b.key)
/**
 * Newest first, by comparing the dates as text. Somebody without meetings has '' and comes last.
 */
const byDate = (a: Position, b: Position) => Number(a.lastMetAt < b.lastMetAt) - Number(a.lastMetAt > b.lastMetAt)

const ORDERS: Record<PeopleSort, (a: Position, b: Position) => number> = {
  recent: (a, b) => byDate(a, b) || byName(a, b),
  most: (a, b) => b.count - a.count || byName(a, b),
  least: (a, b) => a.count - b.count || byName(a, b),
  az: byName,
}

export function listPeople(directory: Directory, { sort, limit, cursor, company, isHidden }: PeopleQuery): PeoplePage {
  const everybody = [...directory.people.values()]
  // The company list is built from this view before the company filter, so choosing a company does
  // not shrink it.
  const ofView = everybody.filter(({ hidden }) => hidden === isHidden)
  const matching = company ? ofView.filter((person) => companyOf(directory, person)?.key === company) : ofView
  const inOrder = matching
    .map((person) => ({ person, place: placeOf(person) }))
    .sort((a, b) => ORDERS[sort](a.place, b.place))
  const after = cursor ? readCursor(cursor) : null
  // Strictly after the cursor, so its own person is not repeated and need not be there any more.
  // Nobody after it gives -1, an empty page and no next cursor.
  const start = after ? inOrder.findIndex(({ place }) => ORDERS[sort](place, after) > 0) : 0
  const page = start < 0 ? [] : inOrder.slice(start, start + limit)
  const last = page.at(-1)
  const hasMore = last !== undefined && start + limit < inOrder.length
  return {
    people: page.map(({ person }) => summaryOf(directory, person)),
    total: everybody.filter(({ hidden }) => !hidden).length,
    matching: matching.length,
    hiddenCount: everybody.filter(({ hidden }) => hidden).length,
    companies: listCompanies(directory, ofView),
    nextCursor: hasMore ? writeCursor(last.place) : null,
  }
}

function placeOf({ key, name, meetings }: Person): Position {
  return { key, name, count: meetings.length, lastMetAt: meetings[0]?.date ?? '' }
}

function writeCursor(place: Position): string {
  return Buffer.from(JSON.stringify(place)).toString('base64url')
}

/**
 * Text that does not decode to a full Position is refused as invalid input.
 */
function readCursor(cursor: string): Position {
  const place = position.safeParse(parseJson(Buffer.from(cursor, 'base64url').toString()))
  if (!place.success) throw invalid('cursor is not one that the service gave')
  return place.data
}
