/** What the library shows stands in its address, so a line of the sidebar is a link, and Back finds the same list again. */

import { readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type { useLibraryCounts } from '@renderer/lib/library/counts'
import { PLACES } from '@renderer/lib/navigation/places'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { isNonEmptyText, isRecord } from '@shared/json'
import { foldForSearch, searchTerms } from '@shared/text/search'
import { MINUTE } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { parseDayKey } from './days'
import { dateOf, eachWhenIdle, type LibraryItem, personKey, type SourceKind } from './items'

/**
 * These lists are both the source of the types below and the values that the address may hold, so
 * a new word added here is at once accepted by `readLibraryState`. A new view also needs a look at
 * `matchesView` and `headerTotal`, whose default branches would take it silently.
 */
const LIBRARY_VIEWS = ['all', 'meetings', 'imports', 'local', 'shared', 'suggestions', 'trash', 'people'] as const
export const LIBRARY_LAYOUTS = ['list', 'table', 'week'] as const
export const SOURCE_KINDS = ['meeting', 'live', 'mic', 'upload', 'link'] as const satisfies SourceKind[]
export const STATUS_GROUPS = ['ready', 'working', 'failed'] as const
export const KEPT_FILTERS = ['cloud', 'here'] as const

export type LibraryViewName = (typeof LIBRARY_VIEWS)[number]
export type LibraryLayout = (typeof LIBRARY_LAYOUTS)[number]
type StatusGroup = (typeof STATUS_GROUPS)[number]

/**
 * Read from and written to the address by the two functions below, which have to agree: what
 * `writeLibraryState` leaves out, `readLibraryState` must turn back into the default.
 */
export interface LibraryState {
  view: LibraryViewName
  /** The list is one collection. */
  collectionScope: string | null
  layout: LibraryLayout
  source: 'any' | SourceKind
  /** `none`: in no collection. */
  collection: string
  person: string | null
  /** Under which recordings know them too, once names were merged or corrected on People. */
  otherNames: string[]
  status: 'any' | StatusGroup
  /** `here`: the sound, or all of it, is only on this computer. */
  kept: 'any' | (typeof KEPT_FILTERS)[number]
  q: string
  /** A day of the week that the week layout shows. */
  week: string | null
  /** The domain of a company. */
  company: string | null
}

/**
 * `readLibraryState` and `writeLibraryState` name these defaults themselves, so a change here has
 * to be made there too, or an empty address would no longer mean this state.
 */
export const DEFAULT_LIBRARY_STATE: LibraryState = {
  view: 'all',
  collectionScope: null,
  layout: 'list',
  source: 'any',
  collection: 'any',
  person: null,
  otherNames: [],
  status: 'any',
  kept: 'any',
  q: '',
  week: null,
  company: null,
}

/**
 * All parameters that belong to the library. Writing clears exactly these, so one that is missing
 * here would linger in the address.
 */
const LIBRARY_PARAMETERS = [
  'in',
  'layout',
  'source',
  'collection',
  'person',
  'status',
  'kept',
  'q',
  'week',
  'company',
] as const

/**
 * View and collection share the parameter `in`: `in=collection:c1` is the collection `c1`,
 * `in=local` a view.
 */
const COLLECTION_SCOPE = 'collection:'
/**
 * Together with the page size this bounds the reading at 10 × 200 = 2,000 rows for a company.
 */
const COMPANY_PAGES = 10
const COMPANY_PAGE_SIZE = 200

/**
 * Never fails on a bad address: a value that is unknown or cannot be read gives its default.
 */
export function readLibraryState(query: URLSearchParams): LibraryState {
  // Empty text and mere spaces count as a parameter that is not there.
  const textOf = (name: (typeof LIBRARY_PARAMETERS)[number]) => query.get(name)?.trim() || null
  const place = textOf('in') ?? ''
  // A collection is shown with the view `all`. With nothing after the colon the scope is null, and
  // the plain full list results.
  const isScope = place.startsWith(COLLECTION_SCOPE)
  return {
    view: isScope ? 'all' : oneOf(LIBRARY_VIEWS, place === 'uploads' ? 'imports' : place, 'all'),
    collectionScope: (isScope && place.slice(COLLECTION_SCOPE.length).trim()) || null,
    layout: oneOf(LIBRARY_LAYOUTS, query.get('layout'), 'list'),
    source: oneOf(SOURCE_KINDS, query.get('source'), 'any'),
    collection: textOf('collection') ?? 'any',
    person: textOf('person'),
    otherNames: query.getAll('person').slice(1),
    status: oneOf(STATUS_GROUPS, query.get('status'), 'any'),
    kept: oneOf(KEPT_FILTERS, query.get('kept'), 'any'),
    q: query.get('q') ?? '',
    week: parseDayKey(query.get('week')) ? query.get('week') : null,
    company: domainOf(textOf('company')),
  }
}

/** Other parameters of the address stay as they are. A default is not written. */
export function writeLibraryState(state: LibraryState, current = new URLSearchParams()): URLSearchParams {
  // A copy, so that the caller's own parameters are not changed.
  const query = new URLSearchParams(current)
  for (const name of LIBRARY_PARAMETERS) query.delete(name)
  // A collection wins over the view, as there is one parameter for both.
  const place = state.collectionScope ? COLLECTION_SCOPE + state.collectionScope : state.view
  const values: Record<(typeof LIBRARY_PARAMETERS)[number], string | null> = {
    in: place === 'all' ? null : place,
    layout: state.layout === 'list' ? null : state.layout,
    source: unlessAny(state.source),
    collection: unlessAny(state.collection),
    person: state.person,
    status: unlessAny(state.status),
    kept: unlessAny(state.kept),
    q: state.q.trim(),
    week: state.layout === 'week' ? state.week : null,
    company: state.company,
  }
  // `set` replaces all values of a name, so the further names can be appended only after this
  // loop. Null and empty text are skipped.
  for (const name of LIBRARY_PARAMETERS) if (values[name]) query.set(name, values[name])
  // `person` is repeated, and its order carries meaning: the first value is the person, the rest
  // are read back as `otherNames`.
  if (state.person) for (const name of state.otherNames) query.append('person', name)
  return query
}

/**
 * View, collection scope, layout, week and company are not counted. A person is one filter,
 * however many other names come along.
 */
export function activeFilterCount({ source, collection, status, kept, person, q }: LibraryState): number {
  const chosen = [source, collection, status, kept].filter((value) => value !== 'any').length
  return chosen + (person ? 1 : 0) + (q.trim() ? 1 : 0)
}

/** The list of a person's recordings. */
export function recordingsHref(person: string, otherNames: string[]): string {
  // Built on the defaults, so no filter of the present list is carried over.
  return `${PLACES.all.href}?${writeLibraryState({ ...DEFAULT_LIBRARY_STATE, person, otherNames })}`
}

function matchesView(item: LibraryItem, view: LibraryViewName): boolean {
  switch (view) {
    case 'meetings':
      // Whatever is neither upload nor link counts as a meeting, recordings from the microphone
      // included.
      return !isImport(item)
    case 'imports':
      return isImport(item)
    case 'local':
      // `text` as well as `computer`: in both cases something is not in the account.
      return item.kept !== 'cloud'
    case 'shared':
      return item.isShared
    // No item belongs to these two views, so a list filtered for them is empty.
    case 'suggestions':
    case 'trash':
      return false
    default:
      return true
  }
}

/**
 * All conditions must hold. The text comes last, so that an item which fails a cheaper test need
 * not be folded for the search.
 */
function matchesFilters(item: LibraryItem, state: LibraryState): boolean {
  const { collectionScope, source, collection, person, otherNames, status, kept } = state
  const isIn = (id: string) => item.collections.some((chip) => chip.id === id)
  return (
    (!collectionScope || isIn(collectionScope)) &&
    (source === 'any' || item.source === source) &&
    (collection === 'any' || (collection === 'none' ? item.collections.length === 0 : isIn(collection))) &&
    (!person || [person, ...otherNames].some((wanted) => isAmong(item.people, wanted))) &&
    (status === 'any' || statusGroupOf(item) === status) &&
    (kept === 'any' || (item.kept === 'cloud') === (kept === 'cloud')) &&
    matchesText(item, state.q)
  )
}

/**
 * Both sides go through `personKey`, so another spelling with the same key is the same person.
 */
function isAmong(people: readonly string[], wanted: string): boolean {
  const key = personKey(wanted)
  return people.some((name) => personKey(name) === key)
}

/** Whether name, summary, people and collections together hold every word. */
function matchesText(item: LibraryItem, text: string): boolean {
  const terms = termsOf(text)
  if (terms.length === 0) return true
  const folded = foldedText(item)
  // Words are looked for as parts of the text, so `gran` finds `granite`, and their order does not
  // matter.
  return terms.every((term) => folded.includes(term))
}

/** The rows to show, newest first. A slide line says where on a slide of the recording the words stand. */
export function filterLibraryItems(
  items: readonly LibraryItem[],
  state: LibraryState,
  slideLines?: ReadonlyMap<string, string> | null,
  companyIds?: ReadonlySet<string> | null,
): LibraryItem[] {
  // Inside a collection the view is ignored, even if the state still names one.
  const view = state.collectionScope ? 'all' : state.view
  // A second state for rows that match through a slide: the search is dropped, while the other
  // filters still apply. It is null without a search or without slide lines.
  const withoutText = state.q.trim() && slideLines?.size ? { ...state, q: '' } : null
  const rows: { item: LibraryItem; time: number }[] = []
  // The time is worked out once for a row, not at each comparison. A missing date becomes minus
  // infinity, which puts the row last.
  const list = (item: LibraryItem) => rows.push({ item, time: dateOf(item)?.getTime() ?? Number.NEGATIVE_INFINITY })

  for (const item of items) {
    const { transcriptId } = item
    if (!matchesView(item, view)) continue
    // Until the ids of the company are there, nothing passes, so unfiltered rows do not flash up.
    // Local rows are left out in any case, as the ids come from the account.
    if (state.company && (!transcriptId || item.isLocal || !companyIds?.has(transcriptId))) continue
    const slideLine = withoutText && transcriptId ? slideLines?.get(transcriptId) : undefined
    // A match in the item's own text comes first and keeps its summary. Otherwise the slide line
    // replaces the summary in a copy, because the item itself is shared with other lists and with
    // the cache of folded texts.
    if (matchesFilters(item, state)) list(item)
    else if (withoutText && slideLine && matchesFilters(item, withoutText)) list({ ...item, summary: slideLine })
  }
  // Times are compared and not subtracted, since minus infinity less itself is NaN. Equal times
  // fall back to the key, which keeps the order stable between reads.
  rows.sort((a, b) => (a.time === b.time ? a.item.key.localeCompare(b.item.key) : b.time > a.time ? 1 : -1))
  return rows.map(({ item }) => item)
}

/** What the account counts for a view: only what is finished there. */
export function headerTotal(view: LibraryViewName, counts: ReturnType<typeof useLibraryCounts>): number | null {
  // Null means that there is no number to show, either because the counts are not there yet or
  // because the view has none.
  switch (view) {
    case 'all':
    case 'people':
      return counts?.all ?? null
    case 'meetings':
      return counts?.meetings ?? null
    case 'imports':
      return counts?.uploadsAndLinks ?? null
    case 'shared':
      return counts?.sharedWithMe ?? null
    default:
      return null
  }
}

/** The account's recordings with somebody from that company. */
export function useCompanyTranscripts(domain: string | null) {
  const userId = getCurrentUserId()
  // The user is part of the key, so one account does not get the rows cached for another.
  return useQuery({
    queryKey: ['library-company', userId, domain],
    // The empty text just satisfies the type, as the query is disabled while the domain is null.
    queryFn: () => getCompanyTranscriptIds(domain ?? ''),
    enabled: domain !== null && userId !== null,
    staleTime: MINUTE,
    retry: false,
  })
}

/**
 * Follows the cursor from page to page and gathers the ids; one that comes twice counts once. A
 * failed request rejects the whole call, so no partial set is returned.
 */
export async function getCompanyTranscriptIds(company: string): Promise<Set<string>> {
  const ids = new Set<string>()
  let cursor = ''
  for (let page = 0; page < COMPANY_PAGES; page++) {
    const query = { cursor, limit: COMPANY_PAGE_SIZE, company }
    const reply: unknown = await readJsonWithLimit(withQuery(apiPath`/transcripts`, query))
    // A reply of another shape counts as a page without rows, and a row without a usable id is
    // passed over.
    const rows = isRecord(reply) && Array.isArray(reply.transcripts) ? reply.transcripts : []
    for (const row of rows) if (isRecord(row) && isNonEmptyText(row.id)) ids.add(row.id)
    const next = isRecord(reply) ? reply.nextCursor : null
    // A missing or empty cursor is the end, and so is one that repeats. A longer circle of cursors
    // is stopped by the page limit.
    if (!isNonEmptyText(next) || next === cursor) break
    cursor = next
  }
  return ids
}

function isImport({ source }: LibraryItem): boolean {
  return source === 'upload' || source === 'link'
}

/**
 * `offline` is filed under `working`, as the status filter has no word of its own for it.
 */
function statusGroupOf({ status }: LibraryItem): StatusGroup {
  return status.tone === 'offline' ? 'working' : status.tone
}

function oneOf<Value extends string, Default extends string>(
  values: readonly Value[],
  text: string | null,
  otherwise: Default,
): Value | Default {
  // Returns the entry of the list and not the given text, which is what gives the result its
  // narrow type without a cast.
  return values.find((value) => value === text) ?? otherwise
}

function unlessAny(value: string): string | null {
  return value === 'any' ? null : value
}

function domainOf(text: string | null): string | null {
  const domain = text?.toLowerCase().replace(/^(?:https?:\/\/)?(?:www\.)?@?/, '')
  return domain && /^[^\s/@]+\.[^\s/@]+$/.test(domain) ? domain : null
}

/** All rows are asked for the same text. */
let lastTerms = { text: '', terms: [] as string[] }

/**
 * Remembers one text, so a pass over thousands of rows splits the search into words once.
 */
function termsOf(text: string): string[] {
  if (lastTerms.text !== text) lastTerms = { text, terms: searchTerms(text) }
  return lastTerms.terms
}

/**
 * Keyed by the item object, so an entry can go when its item does. An item changed in place would
 * still be found by its old text, so a change needs a new object.
 */
const foldedTexts = new WeakMap<LibraryItem, string>()

function foldedText(item: LibraryItem): string {
  const known = foldedTexts.get(item)
  if (known !== undefined) return known
  const { name, summary, people, collections } = item
  // The line breaks keep the end of one field and the start of the next from running together into
  // a word that neither holds.
  const folded = foldForSearch(
    [name, summary, ...people, ...collections.map((chip) => chip.name)].join('\n').normalize('NFC'),
  )
  foldedTexts.set(item, folded)
  return folded
}

/** While the page has nothing else to do, so that the first letter of a search does not wait for 10,000 of them. */
export function foldAhead(items: readonly LibraryItem[]): () => void {
  // The result of `foldedText` is not used here; calling it is what fills the cache. The returned
  // function stops the work, for when the items are replaced.
  return eachWhenIdle(items, foldedText)
}
