/** Chapters of a local recording. The table has no owner: callers first find the user's pending-sync row. */

import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import * as z from 'zod'
import { type Db, execute, selectRow } from '../statements'
import { parseListOf } from '../stored-json'

const chapter = z.object({
  start: z.number(),
  end: z.number(),
  headline: z.string(),
  summary: z.string().catch(''),
  isUncut: z.boolean().optional(),
})

const log = createLogger('local-chapters-db')

/** Times are seconds. */
export interface LocalChapter {
  start: number
  end: number
  headline: string
  summary?: string
  /** It has lost words to a trim, and may tell of them. */
  isUncut?: boolean
}

interface LocalChaptersRow {
  chapters_json: string
  generated_at: number
  model_id: string | null
  dropped_tokens: number | null
  synced_to_cloud_at: number | null
}

const UPSERT = `
  INSERT OR REPLACE INTO local_transcript_chapters (staging_id, chapters_json, generated_at, model_id, dropped_tokens)
  VALUES (?, ?, ?, ?, ?)`

export function saveLocalChapters(
  db: Db,
  input: {
    stagingId: StagingId
    chapters: LocalChapter[]
    generatedAt: number
    modelId: string
    droppedTokens?: number
  },
): void {
  const { stagingId, chapters, generatedAt, modelId, droppedTokens } = input
  execute(db, UPSERT, stagingId, JSON.stringify(chapters), generatedAt, modelId, droppedTokens)
}

export function getLocalChaptersRow(db: Db, stagingId: StagingId): LocalChaptersRow | null {
  return selectRow(db, 'SELECT * FROM local_transcript_chapters WHERE staging_id = ?', stagingId)
}

export function readLocalChaptersForReader(db: Db, stagingId: StagingId): z.infer<typeof chapter>[] {
  try {
    return parseListOf(chapter, getLocalChaptersRow(db, stagingId)?.chapters_json)
  } catch (error) {
    log.warn(`could not read chapters for ${stagingId}: ${errorMessage(error)}`)
    return []
  }
}

/** Puts a row back from an undo file; without one the recording has no chapters afterwards. */
export function restoreLocalChaptersRow(db: Db, stagingId: StagingId, saved: Partial<LocalChaptersRow> | null): void {
  if (typeof saved?.chapters_json !== 'string') {
    execute(db, 'DELETE FROM local_transcript_chapters WHERE staging_id = ?', stagingId)
    return
  }
  const generatedAt = typeof saved.generated_at === 'number' ? saved.generated_at : Date.now()
  execute(db, UPSERT, stagingId, saved.chapters_json, generatedAt, saved.model_id, saved.dropped_tokens)
}
