import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import type { Run } from '@main/serve'
import { AppError } from '@shared/errors'
import type { StagingId } from '@shared/ids'
import { type IpcFailure, refusal } from '@shared/results'

export const ID_REQUIRED = refusal('NOT_FOUND', 'clientStagingId is required')

type Target = StagingId | { clientStagingId: StagingId }

/**
 * A bridge handler that works on one of the signed-in user's recordings, named by its first argument. Another user's
 * recording is refused exactly like one that does not exist, and so is one whose transcript file is gone.
 */
export function forRecording<Args extends [Target, ...unknown[]], Reply>(
  work: (db: Db, row: OfflineSyncRow, ...args: Args) => Reply | Promise<Reply>,
): Run<Args, Reply | IpcFailure<'NOT_FOUND'>> {
  return forUser<Args, Reply | IpcFailure<'NOT_FOUND'>>(async (db, userId, ...args) => {
    const [target] = args
    const stagingId = typeof target === 'string' ? target : target.clientStagingId
    const row = getSyncRowByStagingId(db, userId, stagingId)
    if (!row) return recordingNotFound(stagingId)
    try {
      return await work(db, row, ...args)
    } catch (error) {
      if (error instanceof AppError && error.code === 'NOT_FOUND') return refusal('NOT_FOUND', error.message)
      throw error
    }
  })
}

export function recordingNotFound(stagingId: StagingId): IpcFailure<'NOT_FOUND'> {
  return refusal('NOT_FOUND', `No local transcript found for staging id ${stagingId}`)
}
