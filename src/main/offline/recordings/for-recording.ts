import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import * as schemas from '@bridge/schemas/common'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import type { Run } from '@main/serve'
import type { StagingId, UserId } from '@shared/ids'
import { type IpcFailure, refusal } from '@shared/results'
import { findRecordingHere, type RecordingHere } from './here'

export const ID_REQUIRED = refusal('NOT_FOUND', 'clientStagingId is required')

/** The schemas and the refusal of a handler whose one argument is a staging id. */
export const BY_STAGING_ID = { args: [schemas.stagingId] as [typeof schemas.stagingId], refuse: () => ID_REQUIRED }

type Target = StagingId | { clientStagingId: StagingId }

/**
 * A bridge handler that changes one of the signed-in user's recordings, named by its first argument. Another user's
 * recording is refused exactly like one that does not exist, and so is one that has moved to the account: it is changed
 * there.
 */
export function forRecording<Args extends [Target, ...unknown[]], Reply>(
  work: (db: Db, row: OfflineSyncRow, ...args: Args) => Reply | Promise<Reply>,
) {
  return forFound(getSyncRowByStagingId, work)
}

/** The same for work on what this computer has of a recording, also when its text is in the account. */
export function forRecordingHere<Args extends [Target, ...unknown[]], Reply>(
  work: (db: Db, recording: RecordingHere, ...args: Args) => Reply | Promise<Reply>,
) {
  return forFound(findRecordingHere, work)
}

function forFound<Recording, Args extends [Target, ...unknown[]], Reply>(
  find: (db: Db, userId: UserId, stagingId: StagingId) => Recording | null,
  work: (db: Db, recording: Recording, ...args: Args) => Reply | Promise<Reply>,
): Run<Args, Reply | IpcFailure<'NOT_FOUND'>> {
  return forUser<Args, Reply | IpcFailure<'NOT_FOUND'>>((db, userId, ...args) => {
    const [target] = args
    const stagingId = typeof target === 'string' ? target : target.clientStagingId
    const recording = find(db, userId, stagingId)
    return recording ? work(db, recording, ...args) : recordingNotFound(stagingId)
  })
}

export function recordingNotFound(stagingId: StagingId): IpcFailure<'NOT_FOUND'> {
  return refusal('NOT_FOUND', `No local transcript found for staging id ${stagingId}`)
}
