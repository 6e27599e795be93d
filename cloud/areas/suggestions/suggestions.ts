/*
 * Keeps two kinds of proposals for recordings: which collection one belongs in, and what it could
 * be called. Filing proposals are rows of their own in `filing_suggestions`, while a title
 * proposal is a work session whose `suggested_name` differs from its `name`. Both lists are read
 * afresh for one user and leave out deleted sessions.
 */
import type { Store } from '@cloud/store/store'
import type { FilingSuggestion, TitleSuggestion } from '@shared/cloud/suggestions'

export interface NewFilingSuggestion {
  transcriptId: string
  collectionId: string
  confidence: number
  evidence: string | null
}

export function insertFilingSuggestion(store: Store, suggestion: NewFilingSuggestion): void {
  store.run(
    `INSERT INTO filing_suggestions (transcript_id, collection_id, confidence, evidence, suggested_at)
     VALUES (:transcriptId, :collectionId, :confidence, :evidence, now())`,
    suggestion,
  )
}

/** Those that still wait: the recording is neither in that collection nor in the trash. */
export function listFilingSuggestions(store: Store, userId: string): FilingSuggestion[] {
  // SQLite returns each `json_object` as text, so the row type has strings there and the last step
  // parses them. Membership is tested on each read: a recording that leaves the collection is
  // listed again as long as its suggestion row exists.
  return store
    .all<Omit<FilingSuggestion, 'project' | 'recording'> & { project: string; recording: string }>(
      `SELECT json_object('id', c.id, 'name', c.name, 'slug', slug, 'color', color) AS project,
              json_object('id', transcripts.id, 'mediaId', media_id, 'fileName', session.name) AS recording,
              confidence, evidence, suggested_at AS suggestedAt
       FROM collections AS c
       JOIN filing_suggestions ON collection_id = c.id
       JOIN transcripts ON transcripts.id = transcript_id
       JOIN work_sessions AS session ON session.id = transcripts.session_id
       WHERE c.user_id = ? AND c.deleted_at IS NULL AND session.deleted_at IS NULL
         AND (session.id, c.id) NOT IN (SELECT session_id, collection_id FROM collection_members)
       ORDER BY suggested_at DESC`,
      userId,
    )
    .map((row) => ({ ...row, project: JSON.parse(row.project), recording: JSON.parse(row.recording) }))
}

export function listTitleSuggestions(store: Store, userId: string): TitleSuggestion[] {
  // With no suggested name, `<>` gives null and the session drops out, like one whose name already
  // matches.
  return store.all<TitleSuggestion>(
    `SELECT media_id AS key, media_id AS mediaId, transcripts.id AS transcriptId,
            name AS title, suggested_name AS suggestedTitle
     FROM work_sessions AS session JOIN transcripts ON transcripts.session_id = session.id
     WHERE user_id = ? AND deleted_at IS NULL AND suggested_name <> name
     ORDER BY created_at DESC`,
    userId,
  )
}
