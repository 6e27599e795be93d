/** What a local recording is called in the lists. */
import { stat } from 'node:fs/promises'
import { getLocalEnrichmentRow } from '../../database/local/enrichment'
import type { Db } from '../../database/statements'
import type { OwnPath } from '../../files/own-folders'
import { readStagingFile } from './staging-file'

const MAX_NAME_LENGTH = 200
const MAX_REMEMBERED_TITLES = 20_000

/** Each refresh of a list asks for every title, and a title stands in a file that holds a whole transcript. */
const titles = new Map<OwnPath, { modifiedAt: number; title: string | null }>()

export async function readStagingTitle(path: OwnPath | null): Promise<string | null> {
  if (!path) return null
  try {
    const { mtimeMs } = await stat(path)
    const known = titles.get(path)
    if (known?.modifiedAt === mtimeMs) return known.title
    const title = cleanLocalTitle((await readStagingFile(path)).title)
    const [oldest] = titles.keys()
    if (oldest && titles.size >= MAX_REMEMBERED_TITLES) titles.delete(oldest)
    titles.set(path, { modifiedAt: mtimeMs, title })
    return title
  } catch {
    titles.delete(path)
    return null
  }
}

export function readLocalEnrichmentNames(db: Db, stagingId: string) {
  const row = getLocalEnrichmentRow(db, stagingId)
  return {
    suggestedName: cleanSuggestedName(row?.suggested_transcript_name),
    oneLinerSummary: cleanSuggestedName(row?.one_liner_summary),
  }
}

export function cleanLocalTitle(title: unknown): string | null {
  if (typeof title !== 'string') return null
  return [...title.replace(/\s+/g, ' ').trim()].slice(0, MAX_NAME_LENGTH).join('').trim() || null
}

/** A model likes to wrap a name in Markdown and quotes, or to write it like a file's. */
export function cleanSuggestedName(name: unknown): string | null {
  if (typeof name !== 'string') return null
  const bare = name
    .replace(/[*#`]/g, '')
    .trim()
    .replace(/^["“”']+|["“”']+$/g, '')
    .trim()
  return cleanLocalTitle(/\s/.test(bare) ? bare : bare.replace(/[_-]+/g, ' '))
}
