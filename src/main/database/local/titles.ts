/** Copies of the title and the people's names in each transcript file, so that a list need not parse the transcripts. */

import type { StagingId, UserId } from '@shared/ids'
import type { SpeakerNames } from '@shared/speakers/names'
import { type Db, execute, selectAll, selectValue } from '../statements'

export interface StoredNames {
  stagingId: StagingId
  title: string | null
  /** Who speaks, one a line. */
  speakers: string | null
  attendees: string | null
  /** By label, as JSON. Null when the file was last read by a version that did not look for them. */
  namesByLabel: string | null
  /** Of the file that these were read from; null when it was never read. */
  fileVersion: string | null
  suggestedName: string | null
  oneLinerSummary: string | null
}

export function saveLocalTitle(
  db: Db,
  stagingId: StagingId,
  title: string | null,
  fileVersion: string,
  people: { speakers: string; attendees: string; names: SpeakerNames } = { speakers: '', attendees: '', names: {} },
): void {
  const sql = `
    INSERT OR REPLACE INTO local_recording_titles (staging_id, title, file_version, speakers, attendees, speaker_names)
    VALUES (?, ?, ?, ?, ?, ?)`
  const names = JSON.stringify(people.names)
  execute(db, sql, stagingId, title, fileVersion, people.speakers, people.attendees, names)
}

export function getLocalTitle(db: Db, stagingId: StagingId): string | null {
  return selectValue(db, 'SELECT title FROM local_recording_titles WHERE staging_id = ?', stagingId)
}

/** The names of each of the user's recordings, with the model's two. */
export function listStoredNames(db: Db, userId: UserId): StoredNames[] {
  const sql = `
    SELECT client_staging_id AS stagingId, title, speakers, attendees, speaker_names AS namesByLabel,
      file_version AS fileVersion, suggested_transcript_name AS suggestedName, one_liner_summary AS oneLinerSummary
    FROM offline_pending_sync
      LEFT JOIN local_recording_titles titles ON titles.staging_id = client_staging_id
      LEFT JOIN local_transcript_enrichment enrichment ON enrichment.staging_id = client_staging_id
    WHERE user_id = ?`
  return selectAll(db, sql, userId)
}
