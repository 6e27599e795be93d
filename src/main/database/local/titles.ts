/** A copy of the title that stands in each recording's transcript file, so that a list need not parse the transcripts. */

import type { StagingId, UserId } from '@shared/ids'
import { type Db, execute, selectAll, selectValue } from '../statements'

export interface StoredNames {
  stagingId: StagingId
  title: string | null
  /** Of the file that the title was read from; null when it was never read. */
  fileVersion: string | null
  suggestedName: string | null
  oneLinerSummary: string | null
}

export function saveLocalTitle(db: Db, stagingId: StagingId, title: string | null, fileVersion: string): void {
  const sql = 'INSERT OR REPLACE INTO local_recording_titles (staging_id, title, file_version) VALUES (?, ?, ?)'
  execute(db, sql, stagingId, title, fileVersion)
}

export function getLocalTitle(db: Db, stagingId: StagingId): string | null {
  return selectValue(db, 'SELECT title FROM local_recording_titles WHERE staging_id = ?', stagingId)
}

/** The title and the model's two names of each of the user's recordings. */
export function listStoredNames(db: Db, userId: UserId): StoredNames[] {
  const sql = `
    SELECT client_staging_id AS stagingId, title, file_version AS fileVersion,
      suggested_transcript_name AS suggestedName, one_liner_summary AS oneLinerSummary
    FROM offline_pending_sync
      LEFT JOIN local_recording_titles titles ON titles.staging_id = client_staging_id
      LEFT JOIN local_transcript_enrichment enrichment ON enrichment.staging_id = client_staging_id
    WHERE user_id = ?`
  return selectAll(db, sql, userId)
}
