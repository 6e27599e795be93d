/** Full-text search over the cached transcripts: every title, and the text of those that were opened. */

import { setImmediate } from 'node:timers/promises'
import type { TranscriptSearchHit } from '@bridge/namespaces/offline/fts'
import { createLogger } from '@node/log'
import type { UserId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'
import { firstText, parseRecord } from '../stored-json'

const log = createLogger('CacheDB')

const MAX_TERMS = 32
const PAGES_PER_STEP = 16
const TRANSCRIPTS_PER_COMMIT = 200

// Ordered by the index's own `rank` (bm25), SQLite cuts snippets only for the rows that are returned.
// The few words that are said hundreds of times an hour are slow all the same, inside FTS5: `bm25` visits each of
// their occurrences in the library, and `snippet` each pair of them in a hit. The database bench shows both shares.
const SEARCH = `
  SELECT transcript_id, title, snippet(transcripts_fts, 2, '<mark>', '</mark>', '...', 10) AS snippet, rank
  FROM transcripts_fts CROSS JOIN cached_transcripts ON search_id = transcripts_fts.rowid
  WHERE transcripts_fts MATCH ? AND user_id = ?
  ORDER BY rank LIMIT ?`

/** The user's transcripts that hold every word of the query, best match first. */
export function searchTranscripts(db: Db, userId: UserId, query: string, limit = 50): TranscriptSearchHit[] {
  const expression = toMatchExpression(query)
  if (!expression) return []
  try {
    return selectAll(db, SEARCH, expression, userId, limit)
  } catch (error) {
    log.warn('FTS search failed:', error)
    return []
  }
}

/** Writes the search entry of a cached transcript from its list row and its detail. */
export function indexTranscript(db: Db, id: string): void {
  const cached = selectRow<{ search_id: number; row: string; detail: string | null }>(
    db,
    `SELECT search_id, list.data AS row, detail.data AS detail
     FROM cached_transcripts list LEFT JOIN cached_transcript_details detail USING (id) WHERE id = ?`,
    id,
  )
  if (!cached) return
  const sql = 'INSERT OR REPLACE INTO transcripts_fts (rowid, transcript_id, title, text) VALUES (?, ?, ?, ?)'
  execute(db, sql, cached.search_id, id, searchTitleOf(parseRecord(cached.row)), textOf(parseRecord(cached.detail)))
}

/** Indexes the transcripts that have no search entry. */
export function refillSearchIndex(db: Db, onProgress: (indexed: number, total: number) => void): void {
  const sql = `
    SELECT id FROM cached_transcripts
    WHERE NOT EXISTS (SELECT 1 FROM transcripts_fts WHERE rowid = search_id) ORDER BY search_id`
  const ids = selectValues<string>(db, sql)
  for (let start = 0; start < ids.length; start += TRANSCRIPTS_PER_COMMIT) {
    const portion = ids.slice(start, start + TRANSCRIPTS_PER_COMMIT)
    transaction(db, () => {
      for (const id of portion) indexTranscript(db, id)
    })
    onProgress(start + portion.length, ids.length)
  }
}

/**
 * A deleted entry only marks its words as gone. They leave the file once the parts of the index are merged, which is done
 * here in short steps.
 */
export async function eraseDeletedWords(db: Db, signal: AbortSignal): Promise<void> {
  const changes = () => selectValue<number>(db, 'SELECT total_changes()') ?? 0
  function merge(pages: number): number {
    const before = changes()
    execute(db, "INSERT INTO transcripts_fts (transcripts_fts, rank) VALUES ('merge', ?)", pages)
    return changes() - before
  }
  // A negative number has all parts merged, also those that are not due yet.
  merge(-PAGES_PER_STEP)
  while (merge(PAGES_PER_STEP) > 1) {
    await setImmediate()
    if (signal.aborted) return
  }
}

export function searchTitleOf(row: Record<string, unknown> | null): string {
  return firstText(row?.title, row?.suggestedTranscriptName, row?.fileName, row?.file_name) ?? ''
}

function textOf(detail: Record<string, unknown> | null): string {
  const segments = Array.isArray(detail?.segments) ? detail.segments.filter(isRecord) : []
  return firstText(detail?.text, detail?.fullText) ?? segments.map(({ text }) => firstText(text) ?? '').join(' ')
}

/** Only letters and digits reach the index, in quotes, so nothing a person types is an operator. */
function toMatchExpression(query: string): string {
  const words = new Set(query.match(/[\p{L}\p{N}][\p{L}\p{N}\p{M}]*/gu))
  return [...words]
    .slice(0, MAX_TERMS)
    .map((word) => `"${word}"`)
    .join(' ')
}
