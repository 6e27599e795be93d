import { type OfflineSyncRow, offlineQueue } from '@bridge/namespaces/offline/queue'
import { isCloudReachable } from '@main/cloud/reachability'
import { ownResult } from '@main/database/replies'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { serve } from '@main/serve'
import { isNonEmptyText } from '@shared/json'
import { refusal } from '@shared/results'
import { emitLocalRecordingsChanged } from './changes'
import { deleteLocalRowForever } from './delete'
import { readLocalRecording } from './detail'
import { listLocalRecordings, listStrandedRecordings } from './lists'

export function serveLocalRecordings(): void {
  serve(offlineQueue, {
    listAllForUser: () =>
      ownResult(offlineQueue.listAllForUser, 'QUERY_FAILED', async (db, userId) => ({
        ok: true as const,
        rows: await listLocalRecordings(db, userId),
        online: isCloudReachable(),
      })),
    listStrandedStaging: () =>
      ownResult(offlineQueue.listStrandedStaging, 'QUERY_FAILED', (db, userId) => ({
        ok: true as const,
        rows: listStrandedRecordings(db, userId),
      })),
    readStagingJson: (_, id) =>
      ownResult(offlineQueue.readStagingJson, 'QUERY_FAILED', onRecording(id, readLocalRecording)),
    deleteLocalRow: (_, id) => ownResult(offlineQueue.deleteLocalRow, 'WRITE_FAILED', onRecording(id, deleteRecording)),
  })
}

/** Another user's recording is answered exactly like one that does not exist. */
function onRecording<Reply>(stagingId: unknown, work: (db: Db, row: OfflineSyncRow) => Reply | Promise<Reply>) {
  return async (db: Db, userId: string) => {
    if (!isNonEmptyText(stagingId)) return refusal('NOT_FOUND', 'clientStagingId is required')
    const row = getSyncRowByStagingId(db, userId, stagingId)
    return row ? await work(db, row) : refusal('NOT_FOUND', `No local transcript found for staging id ${stagingId}`)
  }
}

function deleteRecording(db: Db, row: OfflineSyncRow) {
  if (row.state === 'uploading') return refusal('SYNCING', 'This recording is syncing to the cloud')
  const filesDeleted = deleteLocalRowForever(db, row)
  emitLocalRecordingsChanged()
  return { ok: true as const, clientStagingId: row.client_staging_id, filesDeleted }
}
