import type { LocalRecordingDetail, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { Db } from '@main/database/statements'
import { readLocalRecording } from '@main/offline/recordings/detail'
import { AppError, errorMessage } from '@shared/errors'
import { STAGING_READ_FAILED } from '@shared/failure-texts'

/** As the reader shows them. Rejects with `STAGING_READ_FAILED`. */
export async function readWords(db: Db, row: OfflineSyncRow): Promise<LocalRecordingDetail> {
  const recording = await readLocalRecording(db, row.user_id, row.client_staging_id).catch((error: unknown) => {
    throw new AppError(STAGING_READ_FAILED, errorMessage(error))
  })
  if (!('segments' in recording)) throw new AppError(STAGING_READ_FAILED, 'The recording is not on this computer')
  return recording
}
