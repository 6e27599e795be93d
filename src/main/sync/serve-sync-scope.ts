import { type ScopeFlip, syncScope } from '@bridge/namespaces/sync-scope'
import * as schemas from '@bridge/schemas/sync-scope'
import { forUser } from '@main/database/for-user'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { reopenKeptLocalRowForCloudSync, setSyncScope } from '@main/database/sync/pending-sync-levels'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { AppError } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { normalizeSyncLevel } from '@shared/recordings/levels'

export function serveSyncScope(): void {
  serve(syncScope, { flip: { args: [schemas.flip], run: okReply(forUser(flipLocalRecording), 'WRITE_FAILED') } })
}

/** Nothing can tell the cloud of a flip yet, so the level of anything that it holds is refused. */
function flipLocalRecording(db: Db, userId: UserId, { localStagingId, toScope }: ScopeFlip) {
  const row = localStagingId && getSyncRowByStagingId(db, userId, localStagingId)
  if (!row) throw new AppError('NOT_FOUND', 'No such recording is on this computer.')
  if (row.server_transcript_id) throw new Error('The level of a recording in the cloud cannot be changed yet.')

  const level = normalizeSyncLevel(toScope)
  const isReopened = level !== 'local' && reopenKeptLocalRowForCloudSync(db, userId, localStagingId, level)
  const localFlipped = isReopened || setSyncScope(db, userId, localStagingId, level)
  emitLocalRecordingsChanged()
  return { queueRowId: null, localFlipped }
}
