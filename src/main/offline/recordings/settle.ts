import { getDatabase } from '@main/database/connection'
import { transaction } from '@main/database/statements'
import { listPending } from '@main/database/sync/pending-sync'
import { settleKeptRow } from '@main/database/sync/pending-sync-states'
import { getCurrentUserId } from '@main/session'
import { emitLocalRecordingsChanged } from './changes'

/** A recording that stays on this computer has nothing to wait for: once its follow-up work is done, it is settled. */
export function settleKeptRecordings(): void {
  const userId = getCurrentUserId()
  if (!userId) return
  const db = getDatabase()
  const kept = listPending(db, userId).filter((row) => row.cloud_sync_opted_out === 1)
  if (kept.length === 0) return
  transaction(db, () => {
    for (const { id } of kept) settleKeptRow(db, id)
  })
  emitLocalRecordingsChanged()
}
