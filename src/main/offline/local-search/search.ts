import type { LocalSearchHit, LocalSearchHits } from '@bridge/namespaces/offline/local-search'
import type { LocalRecordingRow } from '@bridge/namespaces/offline/queue'
import { readFileVersion } from '@main/offline/recordings/file-version'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import { excerptAround, foldForSearch, searchTerms } from '@shared/text/search'
import { readSpokenText, type SpokenText, timeAt } from './spoken-text'

const log = createLogger('LocalSearch')

const LOCAL_SEARCH_MIN_CHARS = 2
const LOCAL_SEARCH_MAX_LIMIT = 50
/** An hour of speech makes some 50 kB. */
const MAX_CACHED_FILES = 1000

/** A recording that has its words on this computer, whether or not they are in the account too. */
export type SearchedRecording = Pick<
  LocalRecordingRow,
  | 'client_staging_id'
  | 'server_transcript_id'
  | 'staging_json_path'
  | 'title'
  | 'source_filename'
  | 'created_at'
  | 'duration_seconds'
>

/** The searchable text of transcripts, by path. A promise, so that two searches at once read a file only once. */
const foldedTexts = new Map<string, { version: string; folded: Promise<string> }>()

export function clearLocalSearchCache(): void {
  foldedTexts.clear()
}

/** Finds the recordings whose title and transcript together hold every word of the query. `rows` are newest first. */
export async function searchLocalRecordings(
  rows: readonly SearchedRecording[],
  query: string,
  limit = 5,
): Promise<LocalSearchHits> {
  const terms = searchTerms(query)
  if (query.trim().length < LOCAL_SEARCH_MIN_CHARS || terms.length === 0) return { hits: [], total: 0 }
  forgetAllBut(rows)
  const most = Math.min(LOCAL_SEARCH_MAX_LIMIT, Math.max(1, Math.floor(limit) || 1))
  const hits: LocalSearchHit[] = []
  let total = 0
  for (const row of rows) {
    const title = row.title || row.source_filename?.trim() || null
    const foldedTitle = foldForSearch(title ?? '')
    const folded = await readFoldedText(row)
    if (!terms.every((term) => foldedTitle.includes(term) || folded.includes(term))) continue
    total++
    if (hits.length === most) continue
    const term = terms.find((each) => folded.includes(each))
    hits.push({
      clientStagingId: row.client_staging_id,
      transcriptId: row.server_transcript_id,
      title,
      createdAt: row.created_at,
      durationSeconds: row.duration_seconds,
      ...(await findInText(row, term)),
    })
  }
  return { hits, total }
}

async function findInText(row: SearchedRecording, term: string | undefined) {
  const spoken = term === undefined ? null : await readText(row)
  const start = spoken && term ? foldForSearch(spoken.text).indexOf(term) : -1
  if (!spoken || !term || start < 0) return { excerpt: null, atSeconds: null }
  const excerpt = excerptAround(spoken.text, { start, end: start + term.length })
  return { excerpt, atSeconds: timeAt(spoken, start) }
}

async function readFoldedText(row: SearchedRecording): Promise<string> {
  const path = row.staging_json_path
  const version = await readFileVersion(path)
  if (!version) return ''
  const cached = foldedTexts.get(path)
  if (cached?.version === version) return cached.folded
  const folded = readText(row).then((spoken) => foldForSearch(spoken?.text ?? ''))
  // Every search goes through all files, so to drop the oldest for the newest would leave none to find again.
  if (cached || foldedTexts.size < MAX_CACHED_FILES) foldedTexts.set(path, { version, folded })
  return folded
}

async function readText({
  staging_json_path: path,
  client_staging_id: id,
}: SearchedRecording): Promise<SpokenText | null> {
  try {
    return readSpokenText(await readStagingFile(path, id))
  } catch (error) {
    log.warn('could not read a staging file:', errorMessage(error))
    return null
  }
}

/** What was said in a deleted recording must not stay in memory. */
function forgetAllBut(rows: readonly SearchedRecording[]): void {
  const paths = new Set(rows.map((row) => row.staging_json_path))
  for (const path of foldedTexts.keys()) if (!paths.has(path)) foldedTexts.delete(path)
}
