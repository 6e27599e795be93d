import type { LocalRecordingRow, StrandedStagingRow } from '@bridge/namespaces/offline/queue'
import { listSyncedStagingIds } from '@main/database/local/audio-paths'
import { listMeetingsWithoutSyncRow } from '@main/database/meetings/meeting-sessions'
import type { Db } from '@main/database/statements'
import { listLocalAndPendingSync } from '@main/database/sync/pending-sync'
import { parseStagingPath } from '@main/files/staging-file'
import type { UserId } from '@shared/ids'
import { readLocalEnrichmentNames, readStagingTitle } from './names'

/** The user's recordings that are only here or still on their way, newest first. */
export async function listLocalRecordings(db: Db, userId: UserId): Promise<LocalRecordingRow[]> {
  const named = listLocalAndPendingSync(db, userId).map((row) => ({
    ...row,
    ...readLocalEnrichmentNames(db, row.client_staging_id),
  }))
  const rows: LocalRecordingRow[] = []
  // One after the other, so that only one transcript is in memory at a time.
  for (const row of named) {
    rows.push({ ...row, title: await readStagingTitle(parseStagingPath(row.staging_json_path, row.client_staging_id)) })
  }
  return rows
}

/** Meetings recorded here whose save never came about. One that went to the cloud has no row either, but is safe. */
export function listStrandedRecordings(db: Db, userId: UserId): StrandedStagingRow[] {
  const withoutRow = listMeetingsWithoutSyncRow(db, userId)
  if (withoutRow.length === 0) return []
  const synced = listSyncedStagingIds(db)
  return withoutRow.filter((meeting) => !synced.has(meeting.client_staging_id))
}
