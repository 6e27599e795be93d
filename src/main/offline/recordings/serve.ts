import { type OfflineSyncRow, offlineQueue } from '@bridge/namespaces/offline/queue'
import { stagingId } from '@bridge/schemas/common'
import { isCloudReachable } from '@main/cloud/reachability'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { listLocalAndPendingSync } from '@main/database/sync/pending-sync'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { refusal } from '@shared/results'
import { emitLocalRecordingsChanged } from './changes'
import { deleteLocalRowForever } from './delete'
import { readLocalRecording } from './detail'
import { forRecording, ID_REQUIRED } from './for-recording'
import { listStrandedRecordings } from './stranded'
import type { TitleIndex } from './title-index'

export function serveLocalRecordings(titles: TitleIndex): void {
  serve(offlineQueue, {
    listAllForUser: okReply(
      forUser(async (db, userId) => ({
        rows: await titles.withNames(userId, listLocalAndPendingSync(db, userId)),
        online: isCloudReachable(),
      })),
      'QUERY_FAILED',
    ),
    listStrandedStaging: okReply(
      forUser((db, userId) => ({ rows: listStrandedRecordings(db, userId) })),
      'QUERY_FAILED',
    ),
    readStagingJson: {
      args: [stagingId],
      run: okReply(forRecording(readLocalRecording), 'READ_FAILED'),
      refuse: () => ID_REQUIRED,
    },
    deleteLocalRow: {
      args: [stagingId],
      run: okReply(forRecording(deleteRecording), 'WRITE_FAILED'),
      refuse: () => ID_REQUIRED,
    },
  })
}

function deleteRecording(db: Db, row: OfflineSyncRow) {
  if (row.state === 'uploading') return refusal('SYNCING', 'This recording is syncing to the cloud')
  const filesDeleted = deleteLocalRowForever(db, row)
  emitLocalRecordingsChanged()
  return { clientStagingId: row.client_staging_id, filesDeleted }
}
