/*
 * Takes a recording out of the cloud queue as long as nothing of it has been sent. The checks and
 * the database changes run in one transaction, which yields either a refusal or the number of
 * cleared scope changes. Only after success are the sync service and the listeners for local
 * recordings told.
 */
import { type Db, transaction } from '@main/database/statements'
import { clearPendingScopeFlips, forgetQueuedTranscript } from '@main/database/sync/cloud-sync-queue'
import { getSyncRowByStagingId, isCloudBound } from '@main/database/sync/pending-sync'
import { isSyncStoppable, stopUnsentCloudSync } from '@main/database/sync/pending-sync-levels'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { createLogger } from '@node/log'
import type { StagingId, UserId } from '@shared/ids'
import { localIdsOf } from '@shared/recordings/ids'
import { refusal } from '@shared/results'
import type { OfflineSyncService } from './service'

const log = createLogger('offline:queue')

const ALREADY_SENDING = refusal('ALREADY_SENDING', 'This recording has started going to the cloud')

/** Keeps a recording on this computer that nothing has been sent of. */
export function stopCloudSync(sync: OfflineSyncService, db: Db, userId: UserId, clientStagingId: StagingId) {
  const outcome = transaction(db, () => {
    const row = getSyncRowByStagingId(db, userId, clientStagingId)
    if (!row) return refusal('NOT_FOUND', `No local transcript found for staging id ${clientStagingId}`)
    // A recording that already stays here passes too, so stopping twice is no error, provided it
    // has no cloud id and is not uploading.
    const isKept = !isCloudBound(row) && !row.server_transcript_id && row.state !== 'uploading'
    if (!isKept && !isSyncStoppable(row)) return ALREADY_SENDING
    if (!forgetQueuedTranscript(db, userId, clientStagingId)) return ALREADY_SENDING
    stopUnsentCloudSync(db, userId, clientStagingId)
    return {
      scopeFlipsCleared: clearPendingScopeFlips(db, userId, [clientStagingId, ...localIdsOf(clientStagingId)]),
    }
  })
  // Only refusals carry a code, so this tells them from success.
  if ('code' in outcome) return outcome
  log.info(
    `Sync to cloud of ${clientStagingId} stopped before anything was sent, ${outcome.scopeFlipsCleared} scope changes cleared`,
  )
  sync.emit('sync-stopped', { clientStagingId, userId })
  // A waiting syncNow call listens for this and checks the stage again, which lets it end before
  // its time is up.
  emitLocalRecordingsChanged()
  return outcome
}
