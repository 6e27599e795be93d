import type { LocalSearchHit, LocalSearchHits } from '@bridge/namespaces/offline/local-search'
import type { Db } from '@main/database/statements'
import {
  type FoundSource,
  findFirstPassage,
  findSources,
  type SearchedWord,
} from '@main/offline/local-ask/passage-store'
import type { Passage } from '@shared/ask/passages'
import type { UserId } from '@shared/ids'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import { excerptAround, foldForSearch, searchTerms } from '@shared/text/search'
import { spaceOut } from '@shared/text/unspaced'
import { SECOND, type Seconds } from '@shared/time/durations'

const LOCAL_SEARCH_MIN_CHARS = 2
const LOCAL_SEARCH_MAX_LIMIT = 50
const MAX_WORDS = 16
/** The beginning of a word finds it. One or two letters would begin too many. */
const MIN_PREFIX_CHARS = 3

/** Finds the recordings with files here whose title and words together hold every word of the query, newest first. */
export function searchLocalRecordings(db: Db, userId: UserId, query: string, limit = 5): LocalSearchHits {
  const words = searchTerms(query).slice(0, MAX_WORDS).map(toSearchedWord)
  if (query.trim().length < LOCAL_SEARCH_MIN_CHARS || words.length === 0) return { hits: [], total: 0 }
  const found = findSources(db, userId, words)
  const most = Math.min(LOCAL_SEARCH_MAX_LIMIT, Math.max(1, Math.floor(limit) || 1))
  const hits = found.slice(0, most).flatMap((source) => toHit(source, findMoment(db, source.id, words)) ?? [])
  return { hits, total: found.length }
}

type Moment = Pick<LocalSearchHit, 'excerpt' | 'atSeconds'>

function toHit(source: FoundSource, moment: Moment): LocalSearchHit | null {
  const { recordingId, stagingId, title, recordedAt, durationSeconds } = source
  if (!stagingId) return null
  const transcriptId = isLocalOnlyTranscriptId(recordingId) ? null : recordingId
  return { clientStagingId: stagingId, transcriptId, title, createdAt: recordedAt ?? 0, durationSeconds, ...moment }
}

/** Only letters and digits reach the index, in quotes, so nothing a person types is an operator. */
function toSearchedWord(text: string): SearchedWord {
  const letters = spaceOut(text.replace(/[^\p{L}\p{N}\p{M}]+/gu, ' ')).trim()
  return { text, match: letters && `"${letters}"${letters.length >= MIN_PREFIX_CHARS ? '*' : ''}` }
}

/** Where the first word that is said at all is said first. A recording that matches by its title alone has none. */
function findMoment(db: Db, sourceId: number, words: readonly SearchedWord[]): Moment {
  for (const { text, match } of words) {
    const passage = match && findFirstPassage(db, sourceId, match)
    if (passage) return momentIn(passage, text)
  }
  return { excerpt: null, atSeconds: null }
}

function momentIn({ text, lines }: Pick<Passage, 'text' | 'lines'>, word: string): Moment {
  const spoken = lines.map(([from]) => text.slice(from, endOfLine(text, from)))
  const all = spoken.join(' ')
  const start = Math.max(0, findWord(foldForSearch(all), word))
  let lineEnd = -1
  const line = spoken.findIndex((each) => {
    lineEnd += each.length + 1
    return start < lineEnd
  })
  const startMs = lines[line]?.[1] ?? null
  return { excerpt: excerptAround(all, { start, end: start + word.length }), atSeconds: toSeconds(startMs) }
}

function endOfLine(text: string, from: number): number {
  const end = text.indexOf('\n', from)
  return end === -1 ? text.length : end
}

/** At the beginning of a word if there is one, as the index found it: "art" stands in "start" too. */
function findWord(text: string, word: string): number {
  let place = text.indexOf(word)
  while (place > 0 && /[\p{L}\p{N}]/u.test(text.charAt(place - 1))) {
    const next = text.indexOf(word, place + 1)
    if (next === -1) return text.indexOf(word)
    place = next
  }
  return place
}

function toSeconds(startMs: number | null): Seconds | null {
  return startMs === null ? null : Math.max(0, startMs / SECOND)
}
