import { type OfflineSyncRow, offlineQueue } from '@bridge/namespaces/offline/queue'
import { stagingId } from '@bridge/schemas/common'
import { isCloudReachable } from '@main/cloud/reachability'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import type { StagingId } from '@shared/ids'
import { type IpcFailure, refusal } from '@shared/results'
import { emitLocalRecordingsChanged } from './changes'
import { deleteLocalRowForever } from './delete'
import { readLocalRecording } from './detail'
import { listLocalRecordings, listStrandedRecordings } from './lists'

const ID_REQUIRED = refusal('NOT_FOUND', 'clientStagingId is required')

export function startLocalRecordings(): void {
  serve(offlineQueue, {
    listAllForUser: okReply(
      forUser(async (db, userId) => ({ rows: await listLocalRecordings(db, userId), online: isCloudReachable() })),
      'QUERY_FAILED',
    ),
    listStrandedStaging: okReply(
      forUser((db, userId) => ({ rows: listStrandedRecordings(db, userId) })),
      'QUERY_FAILED',
    ),
    readStagingJson: {
      args: [stagingId],
      run: okReply(forRecording(readLocalRecording), 'QUERY_FAILED'),
      refuse: () => ID_REQUIRED,
    },
    deleteLocalRow: {
      args: [stagingId],
      run: okReply(forRecording(deleteRecording), 'WRITE_FAILED'),
      refuse: () => ID_REQUIRED,
    },
  })
}

/** Another user's recording is refused exactly like one that does not exist. */
function forRecording<Reply>(work: (db: Db, row: OfflineSyncRow) => Reply | Promise<Reply>) {
  return forUser<[StagingId], Reply | IpcFailure>((db, userId, stagingId) => {
    const row = getSyncRowByStagingId(db, userId, stagingId)
    return row ? work(db, row) : refusal('NOT_FOUND', `No local transcript found for staging id ${stagingId}`)
  })
}

function deleteRecording(db: Db, row: OfflineSyncRow) {
  if (row.state === 'uploading') return refusal('SYNCING', 'This recording is syncing to the cloud')
  const filesDeleted = deleteLocalRowForever(db, row)
  emitLocalRecordingsChanged()
  return { clientStagingId: row.client_staging_id, filesDeleted }
}
