/**
 * The text that was read in screenshots, and the queue of those still to be read. A screenshot is one of a screen
 * recording on this computer (`session`) or one of a recording in the cloud.
 */
import type { ScreenshotTextItem } from '@bridge/namespaces/screenshot-text'
import type { UserId } from '@shared/ids'
import { insertRow, replacing, updateRows } from '../rows'
import { type Db, execute, selectAll, selectValue, transaction } from '../statements'

interface ShotRow {
  user_id: UserId
  shot_key: string
  source: 'session' | 'cloud'
  screenshot_id: string
  session_id: string | null
  transcript_id: string | null
  timestamp_ms: number
  image_path: string | null
  /** Changes with the picture. */
  image_sig: string | null
  image_url: string | null
  url_expires_at: number | null
  status: ScreenshotTextItem['status']
  attempts: number
  error: string | null
  text: string | null
  language: string | null
  engine: string | null
  created_at: number
  updated_at: number
}

export type PendingShot = Pick<ShotRow, 'shot_key' | 'source' | 'image_path' | 'image_url'>

export type ReadShot = Pick<
  ShotRow,
  'shot_key' | 'screenshot_id' | 'session_id' | 'transcript_id' | 'timestamp_ms' | 'updated_at'
>

interface SessionShot {
  screenshotId: string
  sessionId: string
  timestampMs: number
  path: string
  signature: string
}

interface CloudShot {
  id: string
  timestampMs: number
  url: string | null
}

const MAX_ATTEMPTS = 3

const MAX_ERROR_LENGTH = 500

const NO_LINK = { image_url: null, url_expires_at: null }

const CAN_BE_READ = `
  user_id = @userId AND status = 'pending' AND attempts < ${MAX_ATTEMPTS}
  AND (source = 'session' OR (image_url IS NOT NULL AND url_expires_at > @now))`

const IS_SAME_PICTURE = 'image_sig IS excluded.image_sig AND image_path IS excluded.image_path'

/** A screenshot that was read is read again only when its picture has changed. A trim moves it in time. */
export function upsertSessionShot(db: Db, userId: UserId, shot: SessionShot): void {
  const row: Partial<ShotRow> = {
    shot_key: `session:${shot.sessionId}:${shot.screenshotId}`,
    source: 'session',
    screenshot_id: shot.screenshotId,
    session_id: shot.sessionId,
    timestamp_ms: Math.max(0, Math.round(shot.timestampMs)),
    image_path: shot.path,
    image_sig: shot.signature,
  }
  const queueAgain = `
    status = iif(${IS_SAME_PICTURE}, status, 'pending'), attempts = iif(${IS_SAME_PICTURE}, attempts, 0),
    error = iif(${IS_SAME_PICTURE}, error, NULL), text = iif(${IS_SAME_PICTURE}, text, NULL)`
  const place = replacing('timestamp_ms', 'image_path', 'image_sig', 'updated_at')
  const hasChanged = `NOT (${IS_SAME_PICTURE} AND timestamp_ms = excluded.timestamp_ms)`
  queueShot(db, userId, row, `${place}, ${queueAgain} WHERE ${hasChanged}`)
}

/** Deletes the rows of all users whose screenshot is no longer one of the session's. */
export function pruneSessionShots(db: Db, sessionId: string, keptIds: string[]): void {
  const sql = `
    DELETE FROM local_screenshot_text
    WHERE source = 'session' AND session_id = ? AND screenshot_id NOT IN (SELECT value FROM json_each(?))`
  execute(db, sql, sessionId, JSON.stringify(keptIds))
}

/** A session that was deleted leaves no words behind. */
export function pruneShotsOfDeletedSessions(db: Db): void {
  const sql = `
    DELETE FROM local_screenshot_text
    WHERE source = 'session' AND session_id NOT IN (SELECT session_id FROM recording_sessions)`
  execute(db, sql)
}

export function isSessionOfAnotherReader(db: Db, userId: UserId, sessionId: string): boolean {
  const sql = "SELECT 1 FROM local_screenshot_text WHERE source = 'session' AND session_id = ? AND user_id <> ? LIMIT 1"
  return selectValue(db, sql, sessionId, userId) !== null
}

/**
 * Returns how many can be read. One that failed gets another chance. With `isWhole`, these are all screenshots of the
 * recording, and those that were deleted from it are forgotten.
 */
export function upsertCloudShots(
  db: Db,
  userId: UserId,
  transcriptId: string,
  shots: CloudShot[],
  { isWhole, urlExpiresAt }: { isWhole: boolean; urlExpiresAt: number },
): number {
  return transaction(db, () => {
    if (isWhole) {
      const sql = `
        DELETE FROM local_screenshot_text
        WHERE user_id = ? AND source = 'cloud' AND transcript_id = ?
          AND screenshot_id NOT IN (SELECT value FROM json_each(?))`
      execute(db, sql, userId, transcriptId, JSON.stringify(shots.map(({ id }) => id)))
    }
    for (const { id, timestampMs, url } of shots) {
      const row: Partial<ShotRow> = {
        shot_key: `cloud:${id}`,
        source: 'cloud',
        screenshot_id: id,
        transcript_id: transcriptId,
        timestamp_ms: Math.round(timestampMs),
        image_url: url,
        url_expires_at: url ? urlExpiresAt : null,
      }
      const link = ['image_url', 'url_expires_at'].map(
        (name) => `${name} = iif(status = 'done' OR excluded.image_url IS NULL, ${name}, excluded.${name})`,
      )
      const tryAgain =
        "attempts = iif(status = 'failed', 0, attempts), status = iif(status = 'failed', 'pending', status)"
      queueShot(db, userId, row, `${replacing('transcript_id', 'timestamp_ms')}, ${link.join(', ')}, ${tryAgain}`)
    }
    const count = `SELECT count(*) FROM local_screenshot_text WHERE ${CAN_BE_READ} AND transcript_id = @transcriptId`
    return selectValue<number>(db, count, { userId, now: Date.now(), transcriptId }) ?? 0
  })
}

/**
 * Copies the text of the screen recording that a cloud recording was made from. Each of its screenshots must have one
 * there at the same time: after a trim in the cloud, another picture may stand at that time. Returns how many were done.
 */
export function adoptSessionText(db: Db, userId: UserId, transcriptId: string, mediaIds: string[]): number {
  const values = { userId, transcriptId, mediaIds: JSON.stringify(mediaIds), now: Date.now() }
  const own = `
    own.user_id = @userId AND own.source = 'session' AND own.session_id IN (
      SELECT session_id FROM recording_sessions WHERE (user_id = @userId OR user_id IS NULL)
        AND (audio_media_id IN (SELECT value FROM json_each(@mediaIds))
          OR video_media_id IN (SELECT value FROM json_each(@mediaIds))))`
  const theirs = "user_id = @userId AND source = 'cloud' AND transcript_id = @transcriptId"
  const strangers = `
    SELECT 1 FROM local_screenshot_text shot WHERE ${theirs} AND NOT EXISTS (
      SELECT 1 FROM local_screenshot_text own WHERE ${own} AND own.timestamp_ms = shot.timestamp_ms) LIMIT 1`
  if (selectValue(db, strangers, values) !== null) return 0
  const sql = `
    UPDATE local_screenshot_text SET
      status = 'done', text = own.text, language = own.language, engine = own.engine,
      error = NULL, image_url = NULL, url_expires_at = NULL, updated_at = @now
    FROM (SELECT timestamp_ms AS time, text, language, engine FROM local_screenshot_text own
      WHERE ${own} AND status = 'done' GROUP BY timestamp_ms HAVING count(*) = 1) own
    WHERE ${theirs} AND status <> 'done' AND timestamp_ms = own.time`
  return execute(db, sql, values)
}

/** Screenshots on this computer first, then those that failed least, then the oldest. */
export function nextPendingShots(db: Db, userId: UserId, limit: number): PendingShot[] {
  const sql = `
    SELECT shot_key, source, image_path, image_url FROM local_screenshot_text WHERE ${CAN_BE_READ}
    ORDER BY source = 'session' DESC, attempts, created_at, timestamp_ms LIMIT @limit`
  return selectAll(db, sql, { userId, limit, now: Date.now() })
}

export function markShotDone(
  db: Db,
  userId: UserId,
  shotKey: string,
  read: { text: string; language: string | null; engine: string },
): void {
  updateShot(db, userId, shotKey, { status: 'done', ...read, error: null, ...NO_LINK })
}

/** Returns whether that was the last attempt. */
export function markShotFailed(db: Db, userId: UserId, shotKey: string, error: string): boolean {
  const sql = `
    UPDATE local_screenshot_text SET
      attempts = attempts + 1, status = iif(attempts + 1 >= ${MAX_ATTEMPTS}, 'failed', 'pending'),
      error = @error, updated_at = @now
    WHERE user_id = @userId AND shot_key = @shotKey RETURNING status`
  const values = { userId, shotKey, error: error.slice(0, MAX_ERROR_LENGTH), now: Date.now() }
  return selectValue(db, sql, values) === 'failed'
}

/** The file of the screenshot has disappeared. */
export function markShotGone(db: Db, userId: UserId, shotKey: string): void {
  updateShot(db, userId, shotKey, { status: 'gone' })
}

/** The screenshot then waits for the page to register a fresh link. */
export function dropShotLink(db: Db, userId: UserId, shotKey: string): void {
  updateShot(db, userId, shotKey, NO_LINK)
}

export function listTranscriptShotText(db: Db, userId: UserId, transcriptId: string): ScreenshotTextItem[] {
  const sql = `
    SELECT screenshot_id AS screenshotId, status, iif(status = 'done', ifnull(text, ''), NULL) AS text
    FROM local_screenshot_text WHERE user_id = ? AND source = 'cloud' AND transcript_id = ?
    ORDER BY timestamp_ms, created_at`
  return selectAll(db, sql, userId, transcriptId)
}

/** Screenshots with words, by recording and time. Their text is read apart, since a search knows most of it. */
export function listReadShots(db: Db, userId: UserId): ReadShot[] {
  const sql = `
    SELECT shot_key, screenshot_id, session_id, transcript_id, timestamp_ms, updated_at
    FROM local_screenshot_text WHERE user_id = ? AND status = 'done' AND text <> ''
    ORDER BY source, transcript_id, session_id, timestamp_ms`
  return selectAll(db, sql, userId)
}

export function getShotText(db: Db, userId: UserId, shotKey: string): string {
  const sql = 'SELECT text FROM local_screenshot_text WHERE user_id = ? AND shot_key = ?'
  return selectValue<string>(db, sql, userId, shotKey) ?? ''
}

function queueShot(db: Db, userId: UserId, row: Partial<ShotRow>, onConflict: string): void {
  const now = Date.now()
  const queued = { user_id: userId, ...row, status: 'pending', created_at: now, updated_at: now }
  insertRow(db, 'local_screenshot_text', queued, `(user_id, shot_key) ${onConflict}`)
}

function updateShot(db: Db, userId: UserId, shotKey: string, changes: Partial<ShotRow>): void {
  updateRows(db, 'local_screenshot_text', changes, 'user_id = ? AND shot_key = ?', userId, shotKey)
}
