import { LOCAL_TRASH_RETENTION_DAYS } from '@bridge/namespaces/offline/queue'
import type { Db } from '@main/database/statements'
import { getSyncRow, listTrashedLocalRows, restartTrashTimes } from '@main/database/sync/pending-sync'
import { writeSyncState } from '@main/database/sync/sync-state'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { DAY } from '@shared/time/durations'
import { wasAwayAllTheTime } from '../away'
import { deleteLocalRowForever } from './delete'

const log = createLogger('local-trash')

const KEPT_MS = LOCAL_TRASH_RETENTION_DAYS * DAY

/** Deletes for good what has been in the user's Trash too long. A failure is counted and does not stop the rest. */
export async function purgeExpiredLocalTrash(recordings: LocalRecordings, db: Db, userId: UserId, now = Date.now()) {
  const counts = { purged: 0, failed: 0 }
  const cutoff = now - KEPT_MS
  const key = `local_trash_purged_at:${userId}` as const
  restartTrashTimes(db, userId, { now, onlyLater: !wasAwayAllTheTime(db, key, KEPT_MS, now) })
  writeSyncState(db, key, String(now))
  for (const { id, client_staging_id: stagingId } of listTrashedLocalRows(db, userId)) {
    try {
      // Read again: it may have been restored while the one before it was deleted.
      const row = getSyncRow(db, id)
      if (!row || row.trashed_at === null || row.trashed_at > cutoff) continue
      const result = await deleteLocalRowForever(recordings, db, row)
      if ('error' in result) throw new Error(result.error)
      counts.purged++
      log.info(`purged ${stagingId}, trashed ${new Date(row.trashed_at).toISOString()}, ${result.filesDeleted} files`)
    } catch (error) {
      counts.failed++
      log.warn(`purge: ${stagingId} was not deleted: ${errorMessage(error)}`)
    }
  }
  return counts
}
