import type { StrandedStagingRow } from '@bridge/namespaces/offline/queue'
import { listSyncedStagingIds } from '@main/database/local/audio-paths'
import { listMeetingsWithoutSyncRow } from '@main/database/meetings/meeting-sessions'
import type { Db } from '@main/database/statements'
import type { UserId } from '@shared/ids'

/** Meetings recorded here whose save never came about. One that went to the cloud has no row either, but is safe. */
export function listStrandedRecordings(db: Db, userId: UserId): StrandedStagingRow[] {
  const withoutRow = listMeetingsWithoutSyncRow(db, userId)
  if (withoutRow.length === 0) return []
  const synced = listSyncedStagingIds(db)
  return withoutRow.filter((meeting) => !synced.has(meeting.client_staging_id))
}
