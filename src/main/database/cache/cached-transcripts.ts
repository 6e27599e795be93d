/** The user's cloud transcripts. Deleting a list row takes its detail and its search entry along, by a trigger. */

import type { CachedObject } from '@bridge/namespaces/cache'
import { createLogger } from '@node/log'
import type { UserId } from '@shared/ids'
import { isRecord } from '@shared/json'
import type { SyncLevel } from '@shared/recordings/levels'
import type { Seconds } from '@shared/time/durations'
import { limitOrAll } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'
import { firstText, parseRecord } from '../stored-json'
import { listIdsToBePrivate, listUnlistedPrivateIds, rememberPrivateRecordings } from '../sync/cloud-sync-queue'
import { linkUploadedSessions } from '../uploads/recording-sessions'
import { type CloudObject, identifiedObjects, mayPrune } from './cloud-list'
import { indexTranscript, searchTitleOf } from './transcript-search'

const log = createLogger('CacheDB')

const UPSERT = `
  INSERT INTO cached_transcripts (id, data, media_id, file_name, created_at, cached_at, user_id)
  VALUES (@id, @data, @mediaId, @fileName, @createdAt, @now, @userId)
  ON CONFLICT (id) DO UPDATE SET
    data = @data, media_id = @mediaId, file_name = @fileName, created_at = @createdAt, cached_at = @now`

/** `listedIds` are those of the whole list, of which `list` is the first part. They are empty for the parts that follow. */
export function upsertAndPruneTranscripts(db: Db, userId: UserId, list: CachedObject[], listedIds?: string[]): void {
  if (!userId) {
    log.warn('upsertAndPruneTranscripts called without userId — refusing to write unowned rows')
    return
  }
  const transcripts = identifiedObjects(list)
  const staying = listedIds ?? transcripts.map(({ id }) => id)
  transaction(db, () => {
    const existingCount = selectValue<number>(db, 'SELECT count(*) FROM cached_transcripts WHERE user_id = ?', userId)
    // The user has signed out since the first part.
    if (listedIds?.length === 0 && !existingCount) return
    const toIndex = transcripts.filter((transcript) => upsertTranscript(db, userId, transcript))
    for (const { id } of toIndex) indexTranscript(db, id)
    linkUploadedSessions(db, userId)
    if (staying.length === 0 && list.length > 0) return
    // Whoever takes the access to their recording away relies on it, however few are left.
    const which = mayPrune('transcript', staying.length, existingCount ?? 0)
      ? ''
      : "AND iif(json_valid(data), data ->> 'isShared', 0)"
    const sql = `DELETE FROM cached_transcripts WHERE user_id = ? AND id NOT IN (SELECT value FROM json_each(?)) ${which}`
    execute(db, sql, userId, JSON.stringify(staying))
  })
}

/** Newest first. */
export function getCachedTranscripts(db: Db, userId: UserId, limit?: number): CachedObject[] {
  const sql = 'SELECT data FROM cached_transcripts WHERE user_id = ? ORDER BY created_at DESC LIMIT ?'
  return selectValues<string>(db, sql, userId, limitOrAll(limit)).map(parseRecord).filter(isRecord)
}

export function getCachedTranscript(db: Db, userId: UserId, id: string): Record<string, unknown> | null {
  return parseRecord(selectValue(db, 'SELECT data FROM cached_transcripts WHERE id = ? AND user_id = ?', id, userId))
}

export interface CachedTranscriptFacts {
  id: string
  title: string | null
  createdAt: string | null
  duration: Seconds | null
  summaryMarkdown: string | null
  /** Null for one whose words were not loaded. */
  detailCachedAt: number | null
}

/** What the passages for questions need of each. */
export function listCachedTranscriptFacts(db: Db, userId: UserId): CachedTranscriptFacts[] {
  const sql = `
    SELECT list.id, created_at AS createdAt, iif(typeof(data ->> 'duration') IN ('integer', 'real'), data ->> 'duration', NULL) AS duration,
      coalesce(nullif(data ->> 'fileName', ''), nullif(data ->> 'suggestedTranscriptName', ''), file_name) AS title,
      CAST(data ->> 'summaryMarkdown' AS TEXT) AS summaryMarkdown, detail.cached_at AS detailCachedAt
    FROM cached_transcripts list LEFT JOIN (SELECT id, cached_at FROM cached_transcript_details) detail USING (id)
    WHERE user_id = ? AND json_valid(data)`
  return selectAll(db, sql, userId)
}

export function findCachedTranscriptIdByMediaId(db: Db, userId: UserId, mediaId: string): string | null {
  return selectValue(db, 'SELECT id FROM cached_transcripts WHERE media_id = ? AND user_id = ?', mediaId, userId)
}

/** Each id may be a transcript id, a media id or a session id. */
export function namesPrivateRecording(db: Db, userId: UserId, ids: string[]): boolean {
  const sql = `
    SELECT 1 FROM cached_transcripts
    WHERE user_id = @userId
      AND (
        iif(json_valid(data), data ->> 'syncScope', NULL) IN ('private', 'local')
        OR id IN (SELECT value FROM json_each(@toBePrivate))
      )
      AND EXISTS (SELECT 1 FROM json_each(@ids) WHERE value IN (cached_transcripts.id, media_id, data ->> 'sessionId'))`
  const toBePrivate = listIdsToBePrivate(db, userId)
  // One that has just arrived is in no list yet, and after a sign-in there is none.
  const madePrivate = [...toBePrivate, ...listUnlistedPrivateIds(db, userId)]
  if (ids.some((id) => madePrivate.includes(id))) return true
  return selectValue(db, sql, { userId, ids: JSON.stringify(ids), toBePrivate: JSON.stringify(toBePrivate) }) !== null
}

/** Returns the number of list rows removed. */
export function deleteCachedTranscript(db: Db, userId: UserId, id: string): number {
  if (!userId) {
    log.warn('deleteCachedTranscript called without userId -- refusing to delete (HIGH H-3 guard)')
    return 0
  }
  return execute(db, 'DELETE FROM cached_transcripts WHERE id = ? AND user_id = ?', id, userId)
}

/** Stored only under a list row that the user owns. */
export function upsertTranscriptDetail(db: Db, userId: UserId, id: string, detail: CachedObject): void {
  if (!id || !userId) {
    log.warn('upsertTranscriptDetail called without userId -- refusing to write (IMPORTANT I-3 guard)')
    return
  }
  const sql = `
    INSERT OR REPLACE INTO cached_transcript_details (id, data, cached_at)
    SELECT id, ?, ? FROM cached_transcripts WHERE id = ? AND user_id = ?`
  transaction(db, () => {
    if (execute(db, sql, JSON.stringify(detail), Date.now(), id, userId) > 0) indexTranscript(db, id)
  })
}

export function getCachedTranscriptDetail(db: Db, userId: UserId, id: string): Record<string, unknown> | null {
  const sql = `
    SELECT detail.data FROM cached_transcript_details detail JOIN cached_transcripts USING (id)
    WHERE id = ? AND user_id = ?`
  return parseRecord(selectValue(db, sql, id, userId))
}

/** Returns whether the list row now holds that language. */
export function patchCachedTranscriptTranslatedTo(
  db: Db,
  userId: UserId,
  id: string,
  translatedTo: string | null,
): boolean {
  try {
    const transcript = getCachedTranscript(db, userId, id)
    if (!transcript) return false
    if (transcript.translatedTo === translatedTo) return true
    const sql = 'UPDATE cached_transcripts SET data = ?, cached_at = ? WHERE id = ? AND user_id = ?'
    return execute(db, sql, JSON.stringify({ ...transcript, translatedTo }), Date.now(), id, userId) > 0
  } catch (error) {
    log.warn('patchCachedTranscriptTranslatedTo failed (non-fatal):', error)
    return false
  }
}

/** What the person has made private is private from this moment on, before any list is read again. */
export function patchCachedTranscriptSyncScope(db: Db, userId: UserId, id: string, syncScope: SyncLevel): void {
  const sql = `
    UPDATE cached_transcripts SET data = json_set(data, '$.syncScope', ?)
    WHERE id = ? AND user_id = ? AND json_valid(data)`
  execute(db, sql, syncScope, id, userId)
}

export function clearCachedTranscripts(db: Db, userId: UserId): void {
  rememberPrivateRecordings(db)
  execute(db, 'DELETE FROM cached_transcripts WHERE user_id = ?', userId)
}

/** Also removes rows without an owner. */
export function purgeCachedTranscriptsForOtherUsers(db: Db, userId: UserId): number {
  if (!userId) return 0
  rememberPrivateRecordings(db)
  const sql = 'DELETE FROM cached_transcripts WHERE user_id IS NULL OR user_id < @userId OR user_id > @userId'
  return execute(db, sql, { userId })
}

export function deleteOrphanedDetails(db: Db): void {
  execute(db, 'DELETE FROM cached_transcript_details WHERE id NOT IN (SELECT id FROM cached_transcripts)')
}

/** Returns whether its search entry must be written: indexing an hour of text again at each refresh would be slow. */
function upsertTranscript(db: Db, userId: UserId, transcript: CloudObject): boolean {
  const { id } = transcript
  const data = JSON.stringify(transcript)
  const sql = 'SELECT user_id, data FROM cached_transcripts WHERE id = ?'
  const previous = selectRow<{ user_id: UserId | null; data: string }>(db, sql, id)
  const isOwn = previous?.user_id === userId
  // Two accounts can share a transcript, but the one must not inherit the detail that the other loaded.
  if (previous && !isOwn) execute(db, 'DELETE FROM cached_transcripts WHERE id = ?', id)
  execute(db, UPSERT, {
    id,
    data,
    mediaId: firstText(transcript.mediaId, transcript.media_id),
    fileName: firstText(transcript.fileName, transcript.file_name),
    createdAt: firstText(transcript.createdAt, transcript.created_at),
    now: Date.now(),
    userId,
  })
  return !isOwn || (previous.data !== data && searchTitleOf(parseRecord(previous.data)) !== searchTitleOf(transcript))
}
