import { randomUUID } from 'node:crypto'
import { notFound } from '@cloud/http/refusal'
import type { Store } from '@cloud/store/store'
import { SOUND_KEY_PREFIX } from '@shared/cloud/local-recordings'
import type { MediaStatus } from '@shared/cloud/sessions'
import { FILE_KEY_PREFIX } from '@shared/cloud/uploads'
import type { Seconds } from '@shared/time/durations'

export type MediaKind = 'audio' | 'video'

export interface MediaFile {
  key: string
  contentType: string
  sizeBytes: number
  /** Of a file that arrives in parts. */
  uploadId: string | null
}

/** The sound or the picture of a work session. */
export interface StoredMedia {
  id: string
  userId: string
  sessionId: string
  kind: MediaKind
  status: MediaStatus
  errorText: string | null
  transcriptId: string | null
  createdAt: string
  deletedAt: string | null
  /** Null for a recording of which the cloud has only the text. */
  file: MediaFile | null
}

type Row = Omit<StoredMedia, 'file'> & Omit<MediaFile, 'key'> & { key: string | null }

const SELECT_MEDIA = `
  SELECT media.id, user_id AS userId, media.session_id AS sessionId, kind, media.status, error_text AS errorText,
         transcripts.id AS transcriptId, created_at AS createdAt, deleted_at AS deletedAt,
         storage_path AS key, content_type AS contentType, size_bytes AS sizeBytes, upload_id AS uploadId
  FROM media
  JOIN work_sessions AS session ON session.id = media.session_id
  LEFT JOIN transcripts ON transcripts.media_id = media.id
  WHERE user_id = ?`

export function findMedia(store: Store, userId: string, id: string): StoredMedia | undefined {
  return mediaOf(store.get<Row>(`${SELECT_MEDIA} AND media.id = ?`, userId, id))
}

export function requireMedia(store: Store, userId: string, id: string): StoredMedia {
  const media = findMedia(store, userId, id)
  if (!media) throw notFound('Media')
  return media
}

/** Also of a recording that somebody shares with the user. */
export function requireReadableMedia(store: Store, userId: string, id: string): StoredMedia {
  const shared = store.get<{ owner_id: string }>(
    'SELECT owner_id FROM shared_transcripts JOIN media USING (session_id) WHERE media.id = ? AND viewer_id = ?',
    id,
    userId,
  )
  return requireMedia(store, shared?.owner_id ?? userId, id)
}

/** What the owner has left of the recording; undefined for a whole one. */
export function findKeptRange(store: Store, { sessionId }: StoredMedia) {
  return store.get<{ startSec: Seconds; endSec: Seconds }>(
    `SELECT start_sec AS startSec, end_sec AS endSec
     FROM transcript_trims JOIN transcripts ON transcripts.id = transcript_id WHERE session_id = ?`,
    sessionId,
  )
}

export function findMediaByIdempotencyKey(store: Store, userId: string, key: string): StoredMedia | undefined {
  return mediaOf(store.get<Row>(`${SELECT_MEDIA} AND idempotency_key = ? ORDER BY media.rowid DESC`, userId, key))
}

export function findMediaOfSession(store: Store, userId: string, sessionId: string, kind: MediaKind) {
  return mediaOf(store.get<Row>(`${SELECT_MEDIA} AND session.id = ? AND kind = ?`, userId, sessionId, kind))
}

export function findMediaOfStreamingSession(store: Store, userId: string, id: string): StoredMedia | undefined {
  return mediaOf(store.get<Row>(`${SELECT_MEDIA} AND streaming_session_id = ? AND kind = 'audio'`, userId, id))
}

/** Takes the place of the session's media of that kind, if it has one. */
export function replaceMedia(store: Store, sessionId: string, kind: MediaKind): string {
  const id = randomUUID()
  store.transaction(() => {
    store.run('DELETE FROM media WHERE session_id = ? AND kind = ?', sessionId, kind)
    store.run(`INSERT INTO media (id, session_id, kind, status) VALUES (?, ?, ?, 'uploading')`, id, sessionId, kind)
  })
  return id
}

/** The stored file of the media goes with it. */
export function deleteMedia(store: Store, id: string): void {
  store.run('DELETE FROM media WHERE id = ?', id)
}

export function setMediaFile(store: Store, id: string, file: MediaFile, idempotencyKey: string | null = null): void {
  store.run(
    `UPDATE media SET storage_path = :key, content_type = :contentType, size_bytes = :sizeBytes, upload_id = :uploadId,
                      idempotency_key = :idempotencyKey
     WHERE id = :id`,
    { ...file, id, idempotencyKey },
  )
}

export function setMediaStatus(store: Store, id: string, status: MediaStatus, errorText: string | null = null): void {
  store.run('UPDATE media SET status = ?, status_at = now(), error_text = ? WHERE id = ?', status, errorText, id)
}

/** Sound from a computer waits for its words no longer, and that computer can't take it back. */
export function makeOwnRecording(store: Store, id: string): void {
  const sql = `UPDATE media SET idempotency_key = NULL WHERE id = ? AND idempotency_key GLOB '${SOUND_KEY_PREFIX}*'`
  store.run(sql, id)
}

/** It is a recording by now. The same file, sent again, is another upload: whoever cancels that must not delete this one. */
export function endFileUpload(store: Store, id: string): void {
  store.run(`UPDATE media SET idempotency_key = NULL WHERE id = ? AND idempotency_key GLOB '${FILE_KEY_PREFIX}*'`, id)
}

function mediaOf(row: Row | undefined): StoredMedia | undefined {
  if (!row) return undefined
  const { key, contentType, sizeBytes, uploadId, ...media } = row
  return { ...media, file: key ? { key, contentType, sizeBytes, uploadId } : null }
}
