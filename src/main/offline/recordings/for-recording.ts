import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import * as schemas from '@bridge/schemas/common'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import type { Run } from '@main/serve'
import type { StagingId } from '@shared/ids'
import { type IpcFailure, refusal } from '@shared/results'

export const ID_REQUIRED = refusal('NOT_FOUND', 'clientStagingId is required')

/** The schemas and the refusal of a handler whose one argument is a staging id. */
export const BY_STAGING_ID = { args: [schemas.stagingId] as [typeof schemas.stagingId], refuse: () => ID_REQUIRED }

type Target = StagingId | { clientStagingId: StagingId }

/**
 * A bridge handler that works on one of the signed-in user's recordings, named by its first argument. Another user's
 * recording is refused exactly like one that does not exist.
 */
export function forRecording<Args extends [Target, ...unknown[]], Reply>(
  work: (db: Db, row: OfflineSyncRow, ...args: Args) => Reply | Promise<Reply>,
): Run<Args, Reply | IpcFailure<'NOT_FOUND'>> {
  return forUser<Args, Reply | IpcFailure<'NOT_FOUND'>>((db, userId, ...args) => {
    const [target] = args
    const stagingId = typeof target === 'string' ? target : target.clientStagingId
    const row = getSyncRowByStagingId(db, userId, stagingId)
    return row ? work(db, row, ...args) : recordingNotFound(stagingId)
  })
}

export function recordingNotFound(stagingId: StagingId): IpcFailure<'NOT_FOUND'> {
  return refusal('NOT_FOUND', `No local transcript found for staging id ${stagingId}`)
}
