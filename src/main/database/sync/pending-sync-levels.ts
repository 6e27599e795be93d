/** The writers of a recording's sync level. `cloud_sync_opted_out` is 1 exactly when the level is `local`. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { StagingId, UserId } from '@shared/ids'
import { DEFAULT_SYNC_LEVEL, deriveCloudSyncOptedOut, type SyncLevel } from '@shared/recordings/levels'
import { type Db, execute, transaction } from '../statements'
import { enqueueScopeFlipBatch } from './cloud-sync-queue'
import { changeRecording, getSyncRowByStagingId, isCloudBound } from './pending-sync'
import { INTERRUPTED, resetNetworkFailedRowToPending } from './pending-sync-states'

/** Any attempt, error or cloud id means that something may have reached the cloud. */
const HAS_SENT_NOTHING = `
  state IN ('enriching', 'pending') AND retry_count = 0 AND error_text IS NULL AND media_upload_pending = 0
  AND server_transcript_id IS NULL AND server_media_id IS NULL AND audio_media_id IS NULL`

export function setSyncScope(db: Db, userId: UserId, stagingId: StagingId, level: SyncLevel): boolean {
  return changeLevel(db, userId, stagingId, columnsFor(level), 'sync_scope <> ?', level)
}

/** For a level that comes from the cloud, which need not be told of it. */
export function adoptSyncScope(db: Db, userId: UserId, stagingId: StagingId, level: SyncLevel): boolean {
  return changeRecording(db, userId, stagingId, columnsFor(level), 'sync_scope <> ?', level)
}

export function markOptInToCloudSync(db: Db, userId: UserId, stagingId: StagingId, level?: SyncLevel): boolean {
  return changeLevel(db, userId, stagingId, cloudBound(level), 'cloud_sync_opted_out = 1')
}

/** Sends a recording to the cloud after all that was already settled as kept here. */
export function reopenKeptLocalRowForCloudSync(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  level?: SyncLevel,
): boolean {
  const hasFailed = Boolean(getSyncRowByStagingId(db, userId, stagingId)?.error_text)
  const trace = hasFailed ? INTERRUPTED : null
  const changes = { ...cloudBound(level), state: 'pending', retry_count: 0, error_text: trace }
  const guard = "cloud_sync_opted_out = 1 AND state = 'synced' AND server_transcript_id IS NULL"
  return changeRecording(db, userId, stagingId, changes, guard)
}

/** Sends a recording to the cloud that stayed here, or failed on its way. Returns whether it is bound for the cloud now. */
export function bindForCloud(db: Db, userId: UserId, stagingId: StagingId, level?: SyncLevel): boolean {
  return transaction(db, () => {
    const isBound =
      reopenKeptLocalRowForCloudSync(db, userId, stagingId, level) || markOptInToCloudSync(db, userId, stagingId, level)
    if (!isBound && level) changeLevel(db, userId, stagingId, cloudBound(level), "state <> 'uploading'")
    const row = getSyncRowByStagingId(db, userId, stagingId)
    if (row?.state === 'failed') resetNetworkFailedRowToPending(db, row.id)
    return row !== null && isCloudBound(row)
  })
}

export function stopUnsentCloudSync(db: Db, userId: UserId, stagingId: StagingId): boolean {
  return changeRecording(db, userId, stagingId, columnsFor('local'), `cloud_sync_opted_out = 0 AND ${HAS_SENT_NOTHING}`)
}

/** Whether `stopUnsentCloudSync` would stop this row. */
export function isSyncStoppable(row: OfflineSyncRow): boolean {
  const isWaiting = (row.state === 'enriching' || row.state === 'pending') && row.cloud_sync_opted_out === 0
  const traces = [row.error_text, row.server_transcript_id, row.server_media_id, row.audio_media_id]
  return isWaiting && row.retry_count === 0 && !row.media_upload_pending && traces.every((trace) => trace === null)
}

/** After a salvage: a private row from before there were levels has taken the default one. */
export function realignSyncScopes(db: Db): void {
  execute(db, "UPDATE offline_pending_sync SET sync_scope = 'local' WHERE cloud_sync_opted_out = 1")
}

/** A recording that the cloud has gets the level there too. */
function changeLevel(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
  columns: ReturnType<typeof columnsFor>,
  guard: string,
  ...values: unknown[]
): boolean {
  return transaction(db, () => {
    const { server_transcript_id: resourceId, sync_scope: fromScope } =
      getSyncRowByStagingId(db, userId, stagingId) ?? {}
    if (!changeRecording(db, userId, stagingId, columns, guard, ...values)) return false
    const toScope = columns.sync_scope
    if (resourceId && fromScope && fromScope !== toScope) {
      enqueueScopeFlipBatch(db, userId, [{ resourceType: 'transcript', resourceId, fromScope, toScope }])
    }
    return true
  })
}

function cloudBound(level: SyncLevel = DEFAULT_SYNC_LEVEL) {
  return columnsFor(level === 'local' ? DEFAULT_SYNC_LEVEL : level)
}

function columnsFor(level: SyncLevel) {
  return { sync_scope: level, cloud_sync_opted_out: deriveCloudSyncOptedOut(level) }
}
