/*
 * Reads and writes the rows that describe screenshots, while the pictures themselves lie in object
 * storage under `key`. A caller that wants uploads to be repeatable looks for the idempotency key
 * first and inserts only when nothing is found, because the insert itself does not look. Reading
 * admits owners and viewers of a shared recording, deleting only owners.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '@cloud/store/store'
import type { Seconds } from '@shared/time/durations'

export interface StoredScreenshot {
  id: string
  timestamp: Seconds
  width: number
  height: number
  key: string
  contentType: string
  capturedAt: string
}

/** By the id of a recording's media, transcript or work session. Without those that a trim leaves out. */
export function listScreenshots(store: Store, userId: string, id: string): StoredScreenshot[] {
  // `:id` is tried as a session, a transcript and a media id at once, so callers need not say
  // which they have. A session without a transcript is still found, as that join is a loose one.
  // With a trim from 20 to 60, a screenshot at exactly 20 or 60 is kept.
  return store.all<StoredScreenshot>(
    `SELECT shot.id, timestamp_sec AS timestamp, width, height, object_key AS key, content_type AS contentType,
            captured_at AS capturedAt
     FROM screenshots AS shot
     JOIN work_sessions AS session ON session.id = shot.session_id
     LEFT JOIN transcripts ON transcripts.session_id = session.id
     LEFT JOIN transcript_trims AS trim ON trim.transcript_id = transcripts.id
     WHERE (session.id = :id OR transcripts.id = :id OR session.id IN (SELECT session_id FROM media WHERE id = :id))
       AND (user_id = :userId OR session.id IN (SELECT session_id FROM shared_transcripts WHERE viewer_id = :userId))
       AND (start_sec IS NULL OR timestamp_sec BETWEEN start_sec AND end_sec)
     ORDER BY timestamp_sec, shot.id`,
    { id, userId },
  )
}

/** The screenshot of an earlier request with the same key. */
export function findScreenshotId(store: Store, sessionId: string, idempotencyKey: string): string | undefined {
  const sql = 'SELECT id FROM screenshots WHERE session_id = ? AND idempotency_key = ?'
  // The key counts only within its session, so two recordings may use the same one.
  return store.get<{ id: string }>(sql, sessionId, idempotencyKey)?.id
}

export function insertScreenshot(
  store: Store,
  sessionId: string,
  screenshot: Omit<StoredScreenshot, 'id' | 'capturedAt'> & { idempotencyKey: string | null },
): string {
  const id = randomUUID()
  // `id` and `sessionId` come after the spread, so they win over fields of the same name.
  store.run(
    `INSERT INTO screenshots (id, session_id, timestamp_sec, width, height, object_key, content_type, captured_at,
                              idempotency_key)
     VALUES (:id, :sessionId, :timestamp, :width, :height, :key, :contentType, now(), :idempotencyKey)`,
    { ...screenshot, id, sessionId },
  )
  return id
}

/** False when it is not the user's. */
export function deleteScreenshot(store: Store, userId: string, id: string): boolean {
  const sql = 'DELETE FROM screenshots WHERE id = ? AND session_id IN (SELECT id FROM work_sessions WHERE user_id = ?)'
  // False covers an unknown id too, so the caller cannot tell the two cases apart.
  return store.run(sql, id, userId) > 0
}
