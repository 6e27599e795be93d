import { listCollections } from '@cloud/areas/collections/collections'
import { readDirectory } from '@cloud/areas/people/directory'
import { getTranscript } from '@cloud/areas/transcripts/transcripts'
import type { Store } from '@cloud/store/store'
import { wordsOf } from '@shared/ask/terms'
import type {
  FoundCollection,
  FoundMoment,
  FoundPerson,
  FoundRecording,
  SearchReply,
  TypedRecording,
} from '@shared/cloud/search'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { foldForSearch, indexedBeginnings, searchTerms, typedWords } from '@shared/text/search'
import { spaceOut } from '@shared/text/unspaced'
import { SECOND } from '@shared/time/durations'
import { indexRecordings } from './index-recordings'

const MOMENTS_BUDGET = 3 * SECOND
/** A search runs while somebody types. */
const LINES_BUDGET = 100
const MOMENTS_OF_A_RECORDING = 3

/** To weigh every match takes long where a word is in all recordings. */
const NEWEST_FIRST = 'created_at DESC'
const BEST_FIRST = 'bm25(search_index, 20, 4, 8, 1), created_at DESC'

/** Signs alone are in no index. */
const hasLetter = (word: string) => /[\p{L}\p{N}]/u.test(word)

interface SearchOptions {
  limit: number
  withMoments: boolean
  forAi?: boolean
}

interface FindOptions {
  limit: number
  order?: string
  /** Leaves out what no AI may read. */
  forAi?: boolean
}

export function searchLibrary(store: Store, userId: string, query: string, options: SearchOptions): SearchReply {
  const { limit, withMoments, forAi } = options
  const terms = searchTerms(query).filter(hasLetter)
  const reply: SearchReply = {
    query,
    terms,
    recordings: [],
    momentsStatus: 'not_requested',
    moments: [],
    people: [],
    collections: [],
  }
  if (terms.length === 0) return withMoments ? { ...reply, momentsStatus: 'ok' } : reply

  indexRecordings(store)
  const match = matchOf(query)
  const recordings = withLines(store, userId, terms, findTyped(store, userId, match, { limit, forAi }))
  return {
    ...reply,
    recordings,
    people: findPeople(store, userId, terms).slice(0, limit),
    collections: findCollections(store, userId, terms).slice(0, limit),
    ...(withMoments && findMoments(store, userId, { terms, match }, { limit, forAi })),
  }
}

/**
 * Every term must be there, whole or as the beginning of a word. One or two letters are the beginning of something in
 * every text, so they only count as such in titles and names.
 */
function matchOf(query: string): string {
  return typedWords(query)
    .filter(hasLetter)
    .map((word) => {
      const phrase = spaceOut(word).trim().replaceAll('"', ' ')
      const isShort = word.length <= 2 && !phrase.includes(' ')
      if (isShort) return `("${phrase}" OR {title people} : "${phrase}"*)`
      const beginnings = indexedBeginnings(phrase).map((each) => `"${each}"*`)
      return `(${beginnings.join(' OR ')})`
    })
    .join(' AND ')
}

/** Recordings that have the words in their title come first, each group from new to old. */
function findTyped(store: Store, userId: string, match: string, options: FindOptions): FoundRecording[] {
  const { limit } = options
  const newest = { ...options, order: NEWEST_FIRST }
  const titled = findRecordings(store, userId, `{title} : (${match})`, newest)
  if (titled.length === limit) return titled
  const ids = new Set(titled.map(({ id }) => id))
  const all = findRecordings(store, userId, match, { ...newest, limit: limit + titled.length })
  return [...titled, ...all.filter(({ id }) => !ids.has(id))].slice(0, limit)
}

/** Without it, somebody who remembers a word would have to look for it in each recording. */
function withLines(store: Store, userId: string, terms: string[], recordings: FoundRecording[]): TypedRecording[] {
  const end = performance.now() + LINES_BUDGET
  return recordings.map((recording) => {
    if (holdsAll(recording.title, terms) || performance.now() > end) return recording
    const transcript = getTranscript(store, userId, recording.id)
    const [moment] = transcript ? momentsIn(transcript, terms) : []
    return moment ? { ...recording, said: { atSec: moment.atSec, text: moment.text } } : recording
  })
}

/**
 * Also in what others share with the user, apart from summaries that only the owner may read. `match` is an expression of
 * the index.
 */
export function findRecordings(
  store: Store,
  userId: string,
  match: string,
  { limit, order = BEST_FIRST, forAi = false }: FindOptions,
): FoundRecording[] {
  return store.all<FoundRecording>(
    `SELECT transcripts.id, name AS title, created_at AS createdAt, coalesce(duration_sec, 0) AS duration
     FROM search_index
     CROSS JOIN search_documents AS document ON document.id = search_index.rowid
     CROSS JOIN work_sessions AS session ON session.id = document.session_id
     CROSS JOIN transcripts ON transcripts.session_id = session.id
     WHERE search_index MATCH :match AND deleted_at IS NULL AND (
       user_id = :userId OR transcripts.id IN (SELECT transcript_id FROM shared_transcripts WHERE viewer_id = :userId))
       AND (user_id = :userId OR NOT has_uncut_summary OR search_index.rowid IN (
         SELECT rowid FROM search_index WHERE search_index MATCH '{title people words} : (' || :match || ')'))
       ${forAi ? "AND sync_scope NOT IN ('private', 'local')" : ''}
     ORDER BY ${order} LIMIT :limit`,
    { match, userId, limit },
  )
}

/** The user's own recordings that hold a text somewhere, whatever its case and accents. */
export function findTranscriptsWith(store: Store, userId: string, text: string): string[] {
  const match = matchOf(text)
  if (!match) return []
  indexRecordings(store)
  return store
    .all<{ id: string }>(
      `SELECT transcripts.id FROM search_index
       JOIN search_documents AS document ON document.id = search_index.rowid
       JOIN work_sessions AS session ON session.id = document.session_id
       JOIN transcripts ON transcripts.session_id = session.id
       WHERE search_index MATCH ? AND user_id = ? AND deleted_at IS NULL`,
      match,
      userId,
    )
    .map(({ id }) => id)
}

/** Reads the words of the recordings that say them, one after the other, until there are enough or it takes too long. */
function findMoments(
  store: Store,
  userId: string,
  { terms, match }: { terms: string[]; match: string },
  options: FindOptions,
) {
  const { limit } = options
  const end = performance.now() + MOMENTS_BUDGET
  const moments: FoundMoment[] = []
  for (const { id } of findRecordings(store, userId, `{words} : (${match})`, { ...options, order: NEWEST_FIRST })) {
    if (performance.now() > end) return { momentsStatus: 'timed_out', moments } as const
    const transcript = getTranscript(store, userId, id)
    if (transcript) moments.push(...momentsIn(transcript, terms))
    if (moments.length >= limit) break
  }
  return { momentsStatus: 'ok', moments: moments.slice(0, limit) } as const
}

/** The first lines that say most of the terms. */
function momentsIn({ id, fileName, createdAt, segments }: TranscriptDetail, terms: string[]): FoundMoment[] {
  const wanted = terms.map(beginningsOf)
  const lines = segments.map((segment) => {
    const text = asIndexed(segment.text)
    return { ...segment, said: wanted.filter((term) => term.some((beginning) => text.includes(beginning))).length }
  })
  const most = Math.max(...lines.map(({ said }) => said))
  return lines
    .filter(({ said }) => said === most && said > 0)
    .slice(0, MOMENTS_OF_A_RECORDING)
    .map(({ start, text }) => ({
      recording: { id, title: fileName, createdAt },
      atSec: start / SECOND,
      text: text.trim(),
    }))
}

/** What `matchOf` finds, in a text as `asIndexed` gives it. */
function beginningsOf(term: string): string[] {
  const phrase = asIndexed(term).trimEnd()
  const isShort = term.length <= 2 && !phrase.includes(' ', 1)
  return isShort ? [`${phrase} `] : indexedBeginnings(phrase.trim()).map((each) => ` ${each}`)
}

/** The words of a text, with a blank before and after each. */
function asIndexed(text: string): string {
  return ` ${wordsOf(spaceOut(foldForSearch(text))).join(' ')} `
}

/** Under any of their names, those with the most recordings first. */
function findPeople(store: Store, userId: string, terms: string[]): FoundPerson[] {
  return [...readDirectory(store, userId).people.values()]
    .filter(
      ({ hidden, name, aliases }) =>
        !hidden && [name, ...aliases.map((alias) => alias.name)].some((each) => holdsAll(each, terms)),
    )
    .map(({ name, meetings }) => ({ name, recordingCount: meetings.length }))
    .sort((a, b) => b.recordingCount - a.recordingCount)
}

function findCollections(store: Store, userId: string, terms: string[]): FoundCollection[] {
  return listCollections(store, userId)
    .filter(
      ({ deleted_at, name, aliases }) =>
        deleted_at === null && [name, ...aliases].some((each) => holdsAll(each, terms)),
    )
    .map(({ id, name, slug, color, memberCount }) => ({ id, name, slug, color, memberCount }))
}

function holdsAll(text: string, terms: string[]): boolean {
  const folded = foldForSearch(text)
  return terms.every((term) => folded.includes(term))
}
