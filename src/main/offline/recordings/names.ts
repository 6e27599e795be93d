/** What a local recording is called in the lists. */

import { stat } from 'node:fs/promises'
import { getLocalEnrichmentRow } from '@main/database/local/enrichment'
import type { Db } from '@main/database/statements'
import type { OwnPath } from '@main/files/own-folders'
import { readStagingFile } from '@main/files/staging-file'
import { cleanLocalTitle } from '@main/files/staging-title'
import type { StagingId } from '@shared/ids'

const MAX_REMEMBERED_TITLES = 20_000

/** Each refresh of a list asks for every title, and a title stands in a file that holds a whole transcript. */
const titles = new Map<OwnPath, { version: string; title: string | null }>()

export async function readStagingTitle(path: OwnPath | null): Promise<string | null> {
  if (!path) return null
  try {
    // The time alone would miss a second write within one tick of the file system's clock.
    const { ino, size, mtimeMs } = await stat(path)
    const version = `${ino} ${size} ${mtimeMs}`
    const known = titles.get(path)
    if (known?.version === version) return known.title
    const title = cleanLocalTitle((await readStagingFile(path)).title)
    const [oldest] = titles.keys()
    if (oldest && titles.size >= MAX_REMEMBERED_TITLES) titles.delete(oldest)
    titles.set(path, { version, title })
    return title
  } catch {
    titles.delete(path)
    return null
  }
}

export function readLocalEnrichmentNames(db: Db, stagingId: StagingId) {
  const row = getLocalEnrichmentRow(db, stagingId)
  return {
    suggestedName: cleanSuggestedName(row?.suggested_transcript_name),
    oneLinerSummary: cleanSuggestedName(row?.one_liner_summary),
  }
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
