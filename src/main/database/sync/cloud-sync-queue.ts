/**
 * Single writes that this computer owes the cloud: a recording's words when its sync has failed, a later summary, a changed
 * sync level, a deletion. Only these functions change a job's `state`.
 */
import { randomUUID } from 'node:crypto'
import type { ScopeFlip } from '@bridge/namespaces/sync-scope'
import type { StagingId, UserId } from '@shared/ids'
import { isDue } from '../retry-time'
import { insertRow } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, selectValues, transaction } from '../statements'

type CloudSyncJobType =
  | 'local_transcript_create'
  | 'local_transcript_summary_update'
  | 'local_chapters_update'
  | 'local_translation_update'
  | 'scope_flip'
  | 'local_transcript_trash'
  | 'meeting_chat_delete'
  | 'voice_delete'

export interface CloudSyncJob {
  id: string
  user_id: UserId
  type: CloudSyncJobType
  state: 'pending' | 'in_flight' | 'complete' | 'failed' | 'permanent_failure'
  payload_json: string
  server_id: string | null
  attempt_count: number
  error_text: string | null
  created_at: number
  updated_at: number
  next_retry_at: number | null
}

export type ScopeFlipPayload = Omit<ScopeFlip, 'localStagingId'>

const TARGET = "coalesce(payload_json ->> 'newScope', payload_json ->> 'toScope')"
const RESOURCE =
  "iif(json_valid(payload_json), payload_json ->> 'resourceType' || ':' || (payload_json ->> 'resourceId'), NULL)"
const KEEPS_PRIVATE = `type = 'scope_flip' AND json_valid(payload_json) AND coalesce(${TARGET}, '') IN ('private', 'local')`
/** The copies here of what the cloud has tell the level of the others. */
const IS_IN_NO_LIST = `
  NOT EXISTS (
    SELECT 1 FROM cached_transcripts AS listed
    WHERE listed.user_id = cloud_sync_queue.user_id AND listed.id = payload_json ->> 'resourceId'
  ) AND payload_json ->> 'resourceId' NOT IN (SELECT id FROM cached_ai_chat_sessions)`
/** What was deleted meanwhile has no level any more. */
const IS_GONE = "coalesce(error_text, '') LIKE '404 %'"

export function enqueueRow(db: Db, id: string, userId: UserId, type: CloudSyncJobType, payloadJson: string): boolean {
  const now = Date.now()
  const row = {
    id,
    user_id: userId,
    type,
    state: 'pending',
    payload_json: payloadJson,
    created_at: now,
    updated_at: now,
  }
  return insertRow(db, 'cloud_sync_queue', row, '(id) DO NOTHING')
}

/** The newest change of a level is the one that counts: it takes the place of those that have not been sent. */
export function enqueueScopeFlipBatch(db: Db, userId: UserId, flips: ScopeFlipPayload[]): string[] {
  return transaction(db, () =>
    flips.map((flip) => {
      const id = `cloud-sync-${randomUUID()}`
      enqueueRow(db, id, userId, 'scope_flip', JSON.stringify(flip))
      dropReplacedFlips(db)
      return id
    }),
  )
}

/**
 * For a recording that was deleted here for good. `sentBy` names its row when it is not known to have arrived: an upload may
 * have got through.
 */
export function enqueueTrashOfCopy(
  db: Db,
  userId: UserId,
  clientStagingId: StagingId,
  copy: { transcriptId: string } | { sentBy: string | undefined },
): void {
  const payload = JSON.stringify({ clientStagingId, ...copy })
  enqueueRow(db, `cloud-sync-${randomUUID()}`, userId, 'local_transcript_trash', payload)
}

/** For a question or an answer of a meeting. It may never have been sent. */
export function enqueueChatMessageDeletion(db: Db, userId: UserId, messageId: string): void {
  enqueueRow(db, `cloud-sync-chat-${messageId}`, userId, 'meeting_chat_delete', JSON.stringify({ messageId }))
}

/** For somebody who asked to be forgotten while the account could not be reached. */
export function enqueueVoiceDeletion(db: Db, userId: UserId, profileId: string): void {
  enqueueRow(db, `cloud-sync-voice-${profileId}`, userId, 'voice_delete', JSON.stringify({ profileId }))
}

/** The account may still have them. */
export function listVoicesToDelete(db: Db, userId: UserId): string[] {
  const sql = `
    SELECT payload_json ->> 'profileId' FROM cloud_sync_queue
    WHERE user_id = ? AND type = 'voice_delete' AND state <> 'complete'`
  return selectValues(db, sql, userId)
}

/** Only flips that no request has tried to send. Opens no transaction of its own. Returns how many there were. */
export function clearPendingScopeFlips(db: Db, userId: UserId, resourceIds: string[]): number {
  const sql = `
    DELETE FROM cloud_sync_queue
    WHERE user_id = ? AND type = 'scope_flip' AND state = 'pending' AND json_valid(payload_json)
      AND payload_json ->> 'resourceType' = 'transcript'
      AND payload_json ->> 'resourceId' IN (SELECT value FROM json_each(?))`
  return execute(db, sql, userId, JSON.stringify(resourceIds))
}

export function transcriptJobIdOf(stagingId: StagingId): string {
  return `cloud-sync-transcript-${stagingId}`
}

/** The recording stays here, or is in the cloud by now. Returns false when its words are being sent at this moment. */
export function forgetQueuedTranscript(db: Db, userId: UserId, stagingId: StagingId): boolean {
  const id = transcriptJobIdOf(stagingId)
  execute(db, "DELETE FROM cloud_sync_queue WHERE id = ? AND user_id = ? AND state <> 'in_flight'", id, userId)
  return selectValue(db, 'SELECT count(*) FROM cloud_sync_queue WHERE id = ? AND user_id = ?', id, userId) === 0
}

export function listQueueRowsForUser(db: Db, userId: UserId): CloudSyncJob[] {
  return selectAll(db, 'SELECT * FROM cloud_sync_queue WHERE user_id = ? ORDER BY created_at, rowid', userId)
}

export function listDueJobs(db: Db, userId: UserId): CloudSyncJob[] {
  const sql = `
    SELECT * FROM cloud_sync_queue
    WHERE user_id = @userId AND state = 'pending' AND ${isDue('next_retry_at')} ORDER BY created_at, rowid`
  return selectAll(db, sql, { userId, now: Date.now() })
}

/** The flips that the cloud has not taken, also those that it refused. */
export function listUnsentScopeFlips(db: Db, userId: UserId): CloudSyncJob[] {
  const sql = `
    SELECT * FROM cloud_sync_queue
    WHERE user_id = ? AND type = 'scope_flip' AND state <> 'complete' AND NOT (${IS_GONE}) ORDER BY created_at, rowid`
  return selectAll(db, sql, userId)
}

/** The recordings that the person has made private, though the cloud does not know it yet. */
export function listIdsToBePrivate(db: Db, userId: UserId): string[] {
  const sql = `
    SELECT payload_json ->> 'resourceId' FROM cloud_sync_queue
    WHERE user_id = ? AND state <> 'complete' AND ${KEEPS_PRIVATE}`
  return selectValues(db, sql, userId)
}

/** Recordings that the cloud knows as private by now, though no list here tells it. */
export function listUnlistedPrivateIds(db: Db, userId: UserId): string[] {
  const sql = `
    SELECT payload_json ->> 'resourceId' FROM cloud_sync_queue
    WHERE user_id = ? AND state = 'complete' AND ${KEEPS_PRIVATE} AND ${IS_IN_NO_LIST}`
  return selectValues(db, sql, userId)
}

/**
 * To be called before a list of recordings is emptied. What was written about the private ones still waits here, and
 * would leave at the next sign-in, before there is a list again.
 */
export function rememberPrivateRecordings(db: Db): void {
  const sql = `
    INSERT INTO cloud_sync_queue (id, user_id, type, state, payload_json, created_at, updated_at)
    SELECT 'cloud-sync-private-' || id, user_id, 'scope_flip', 'complete',
           json_object('resourceType', 'transcript', 'resourceId', id, 'fromScope', 'local', 'toScope', 'local'), 0, 0
    FROM cached_transcripts
    WHERE user_id IS NOT NULL AND json_valid(data) AND data ->> 'syncScope' IN ('private', 'local')
      AND 'transcript:' || id NOT IN (
        SELECT ${RESOURCE} FROM cloud_sync_queue WHERE type = 'scope_flip' AND state <> 'complete' AND ${RESOURCE} IS NOT NULL
      )
    ON CONFLICT (id) DO NOTHING`
  execute(db, sql)
}

export function hasSentScopeFlipSince(db: Db, userId: UserId, time: number): boolean {
  const sql = `
    SELECT 1 FROM cloud_sync_queue
    WHERE user_id = ? AND type = 'scope_flip' AND state = 'complete' AND updated_at >= ?`
  return selectValue(db, sql, userId, time) !== null
}

/** Sync jobs that were given up. One that only tried to keep something private is no reason for alarm. */
export function countTrayDotPermanentFailuresForUser(db: Db, userId: UserId): number {
  const sql = `
    SELECT count(*) FROM cloud_sync_queue WHERE user_id = ? AND state = 'permanent_failure' AND NOT (${KEEPS_PRIVATE})`
  return selectValue(db, sql, userId) ?? 0
}

/**
 * To be called before the first pass of a process. What an outage had made the last one give up is tried again too, or
 * the tray would tell of it for ever. What was done is of no use any more, unless only it tells that something is private.
 */
export function recoverOrphanedInFlight(db: Db): number {
  execute(db, `DELETE FROM cloud_sync_queue WHERE state = 'complete' AND NOT (${KEEPS_PRIVATE} AND ${IS_IN_NO_LIST})`)
  const givenUp = `
    UPDATE cloud_sync_queue SET state = 'pending', attempt_count = 0, next_retry_at = NULL, updated_at = ?
    WHERE state = 'permanent_failure'`
  execute(db, givenUp, Date.now())
  const recovered = execute(db, "UPDATE cloud_sync_queue SET state = 'pending' WHERE state = 'in_flight'")
  if (recovered > 0) dropReplacedFlips(db)
  return recovered
}

/** After a refusal nothing is sent again by itself, but what is to be private or forgotten must become it. */
export function retryRefusedJobs(db: Db, userId: UserId): number {
  const sql = `
    UPDATE cloud_sync_queue
    SET state = 'pending', attempt_count = 0, error_text = NULL, next_retry_at = NULL, updated_at = ?
    WHERE user_id = ? AND state IN ('failed', 'permanent_failure')
      AND (((type = 'voice_delete' OR ${KEEPS_PRIVATE}) AND NOT (${IS_GONE})) OR coalesce(error_text, '') LIKE '401 %')`
  return execute(db, sql, Date.now(), userId)
}

/** Claims a job, unless it was replaced or withdrawn since it was listed. */
export function markInFlight(db: Db, id: string): CloudSyncJob | null {
  const sql = `
    UPDATE cloud_sync_queue SET state = 'in_flight', attempt_count = attempt_count + 1, updated_at = ?
    WHERE id = ? AND state = 'pending' RETURNING *`
  return selectRow(db, sql, Date.now(), id)
}

/** Puts a claimed job back that could not be tried: nothing is counted. */
export function releaseJob(db: Db, id: string): void {
  const sql = `
    UPDATE cloud_sync_queue SET state = 'pending', attempt_count = attempt_count - 1, updated_at = ?
    WHERE id = ? AND state = 'in_flight'`
  execute(db, sql, Date.now(), id)
  dropReplacedFlips(db)
}

/** What was sent is not kept twice. A level that was changed is still asked for. */
export function markComplete(db: Db, id: string, serverId: string | null): void {
  const sql = `
    UPDATE cloud_sync_queue
    SET state = 'complete', server_id = ?, payload_json = iif(type = 'scope_flip', payload_json, '{}'),
        error_text = NULL, next_retry_at = NULL, updated_at = ?
    WHERE id = ?`
  execute(db, sql, serverId, Date.now(), id)
}

/** What it was to send is there, or is not to go any more. */
export function deleteJob(db: Db, id: string): void {
  execute(db, 'DELETE FROM cloud_sync_queue WHERE id = ?', id)
}

export function markFailed(db: Db, id: string, errorText: string): void {
  endAttempt(db, id, 'failed', errorText)
}

export function markPendingRetry(db: Db, id: string, errorText: string, nextRetryAt: number): void {
  endAttempt(db, id, 'pending', errorText, nextRetryAt)
}

export function markPermanentFailure(db: Db, id: string, errorText: string): void {
  endAttempt(db, id, 'permanent_failure', errorText)
}

function endAttempt(db: Db, id: string, state: CloudSyncJob['state'], errorText: string, retryAt?: number): void {
  const sql = 'UPDATE cloud_sync_queue SET state = ?, error_text = ?, next_retry_at = ?, updated_at = ? WHERE id = ?'
  execute(db, sql, state, errorText, retryAt ?? null, Date.now(), id)
  dropReplacedFlips(db)
}

/** One that is being sent is left alone until its request has ended. */
function dropReplacedFlips(db: Db): void {
  const sql = `
    WITH flips AS (
      SELECT rowid AS place, user_id, state, ${RESOURCE} AS resource
      FROM cloud_sync_queue WHERE type = 'scope_flip'
    )
    DELETE FROM cloud_sync_queue WHERE rowid IN (
      SELECT older.place FROM flips AS older JOIN flips AS newer USING (user_id, resource)
      WHERE older.place < newer.place AND older.state <> 'in_flight'
    )`
  execute(db, sql)
}
