/** The screen videos that still have to follow their recordings to the cloud. Only `sync/video` writes here. */
import type { StagingId, UserId } from '@shared/ids'
import { DAY } from '@shared/time/durations'
import { isDue } from '../retry-time'
import { type Columns, insertRow, replacing, updateRows } from '../rows'
import { type Db, selectAll, selectRow, selectValues } from '../statements'

export interface VideoLegRow {
  client_staging_id: StagingId
  user_id: UserId
  /** The recording in the cloud that the video joins. */
  server_media_id: string
  staging_json_path: string
  state: 'pending' | 'done' | 'failed'
  /** Passes since the last reset that count as attempts. */
  retry_count: number
  next_attempt_at: number
  error_text: string | null
  upload_original: 0 | 1
  /** Set from the start of its upload on. */
  video_pending_media_id: string | null
  /** Set once the cloud has confirmed the video. */
  video_media_id: string | null
  created_at: number
  updated_at: number
}

interface NewVideoLeg {
  clientStagingId: StagingId
  userId: UserId
  serverMediaId: string
  stagingJsonPath: string
  /** Not as a smaller copy. */
  isSentAsItIs?: boolean
  /** When the cloud has the video already, and only the screenshots are to follow. */
  videoMediaId?: string | null
}

const TABLE = 'offline_sync_video_legs'
const CANCELLED = 'cancelled: '
/** By the recording's level, which a retry must not get around. */
const WITHHELD = 'withheld: '
const IS_WITHHELD = `state = 'failed' AND error_text GLOB '${WITHHELD}*'`
/** The recording lies in the Trash of the cloud. */
const IS_TRASHED = "state = 'failed' AND error_text GLOB 'trashed: *'"
const FRESH = { retry_count: 0, next_attempt_at: 0, error_text: null }

/** Returns false when the video follows already. A recording that went to the cloud anew sends its video anew. */
export function enqueueVideoLeg(db: Db, leg: NewVideoLeg, now = Date.now()): boolean {
  const row = {
    client_staging_id: leg.clientStagingId,
    user_id: leg.userId,
    server_media_id: leg.serverMediaId,
    staging_json_path: leg.stagingJsonPath,
    state: 'pending',
    ...FRESH,
    upload_original: leg.isSentAsItIs ? 1 : 0,
    video_pending_media_id: null,
    video_media_id: leg.videoMediaId ?? null,
    created_at: now,
    updated_at: now,
  }
  const { client_staging_id: _, ...replaced } = row
  const isAnotherCopy = `WHERE ${TABLE}.server_media_id <> excluded.server_media_id`
  return insertRow(db, TABLE, row, `(client_staging_id) ${replacing(...Object.keys(replaced))} ${isAnotherCopy}`)
}

/** The user's waiting videos whose next attempt is due, in the order in which they were queued. */
export function listDueVideoLegs(db: Db, userId: UserId, now = Date.now()): VideoLegRow[] {
  const sql = `
    SELECT * FROM ${TABLE}
    WHERE user_id = @userId AND state = 'pending' AND ${isDue('next_attempt_at')} ORDER BY created_at, rowid`
  return selectAll(db, sql, { userId, now })
}

/** The recordings whose videos wait, also those for a later attempt. */
export function listWaitingVideos(db: Db, userId: UserId): StagingId[] {
  return selectValues(db, `SELECT client_staging_id FROM ${TABLE} WHERE user_id = ? AND state = 'pending'`, userId)
}

/** The recordings whose videos follow only if the person asks for it: they were cancelled, or have failed for good. */
export function listUnsentVideos(db: Db, userId: UserId): StagingId[] {
  const sql = `
    SELECT client_staging_id FROM ${TABLE}
    WHERE user_id = ? AND state = 'failed' AND NOT (${IS_WITHHELD} OR ${IS_TRASHED})`
  return selectValues(db, sql, userId)
}

/** Failures of the last day that the person may still do something about. */
export function listFailedVideoLegs(db: Db, userId: UserId): VideoLegRow[] {
  const sql = `
    SELECT * FROM ${TABLE}
    WHERE user_id = ? AND state = 'failed' AND updated_at > ?
      AND NOT (${IS_WITHHELD} OR ${IS_TRASHED} OR error_text GLOB '${CANCELLED}*')`
  return selectAll(db, sql, userId, Date.now() - DAY)
}

export function getVideoLeg(db: Db, stagingId: StagingId): VideoLegRow | null {
  return selectRow(db, `SELECT * FROM ${TABLE} WHERE client_staging_id = ?`, stagingId)
}

/** For another try. Once chosen, the original stays chosen. */
export function resetVideoLeg(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  { uploadOriginal = false, now = Date.now() } = {},
): boolean {
  const changes = { state: 'pending', ...FRESH, ...(uploadOriginal && { upload_original: 1 }), updated_at: now }
  return change(db, userId, stagingId, changes, `state <> 'done' AND NOT (${IS_WITHHELD})`)
}

/** The person's own cancel, which is possible only while nothing has gone to the cloud. */
export function cancelVideoLeg(db: Db, userId: UserId, stagingId: StagingId): boolean {
  const changes = { state: 'failed', error_text: `${CANCELLED}cancelled on this computer` }
  const hasSentNothing = 'video_pending_media_id IS NULL AND video_media_id IS NULL'
  return change(db, userId, stagingId, changes, `state = 'pending' AND ${hasSentNothing}`)
}

/** For a recording that may no longer send its video, however far that is. */
export function withholdVideoLeg(db: Db, userId: UserId, stagingId: StagingId): boolean {
  const changes = { state: 'failed', error_text: `${WITHHELD}the recording no longer sends its video` }
  return change(db, userId, stagingId, changes, `state <> 'done' AND NOT (${IS_WITHHELD})`)
}

export function releaseWithheldVideoLeg(db: Db, userId: UserId, stagingId: StagingId): boolean {
  return change(db, userId, stagingId, { state: 'pending', ...FRESH }, IS_WITHHELD)
}

/** Lets the videos follow whose recordings have come back from the Trash: the cloud has listed them since. */
export function releaseRestoredVideoLegs(db: Db, userId: UserId): void {
  const isListed = `
    video_pending_media_id IS NULL
    AND EXISTS (SELECT 1 FROM cached_transcripts WHERE media_id = server_media_id AND cached_at > ${TABLE}.updated_at)`
  updateRows(db, TABLE, { state: 'pending', ...FRESH }, `user_id = ? AND ${IS_TRASHED} AND ${isListed}`, userId)
}

/** Videos that stay here by now, and of which the cloud has a part. */
export function listVideoLegsToWithdraw(db: Db, userId: UserId): VideoLegRow[] {
  const sql = `
    SELECT * FROM ${TABLE}
    WHERE user_id = ? AND (${IS_WITHHELD} OR ${IS_TRASHED} OR state = 'failed' AND error_text GLOB '${CANCELLED}*')
      AND video_pending_media_id IS NOT NULL AND video_media_id IS NULL`
  return selectAll(db, sql, userId)
}

/** For the pass that works on it. Returns false when the video was cancelled, or its recording deleted, meanwhile. */
export function updatePendingVideoLeg(
  db: Db,
  { user_id, client_staging_id }: VideoLegRow,
  changes: Partial<Omit<VideoLegRow, 'client_staging_id' | 'user_id'>>,
): boolean {
  return change(db, user_id, client_staging_id, changes, "state = 'pending'")
}

/** Also of a video that is cancelled by now: otherwise its upload could not be withdrawn. */
export function setPendingVideoMedia(db: Db, leg: VideoLegRow, mediaId: string | null): void {
  change(db, leg.user_id, leg.client_staging_id, { video_pending_media_id: mediaId }, 'true')
}

function change(db: Db, userId: UserId, stagingId: StagingId, changes: Columns, guard: string): boolean {
  return updateRows(db, TABLE, changes, `client_staging_id = ? AND user_id = ? AND ${guard}`, stagingId, userId) > 0
}
