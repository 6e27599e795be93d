import type { StrandedStagingRow } from '@bridge/namespaces/offline/queue'
import { listSyncedStagingIds } from '@main/database/local/audio-paths'
import { listMeetingsWithoutSyncRow } from '@main/database/meetings/meeting-sessions'
import type { Db } from '@main/database/statements'
import { isSafeId } from '@main/files/own-folders'
import type { StagingId, UserId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { getStagingPath, readStagingFile } from './staging-file'

/** Meetings recorded here whose save never came about. One that went to the cloud has no row either, but is safe. */
export function listStrandedRecordings(db: Db, userId: UserId): StrandedStagingRow[] {
  const withoutRow = listMeetingsWithoutSyncRow(db, userId)
  if (withoutRow.length === 0) return []
  const synced = listSyncedStagingIds(db)
  return withoutRow.filter((meeting) => !synced.has(meeting.client_staging_id))
}

/** With its words, if the save got as far as writing them. Null when it is not among the user's stranded meetings. */
export async function readStrandedRecording(
  db: Db,
  userId: UserId,
  stagingId: StagingId,
): Promise<{ file: StagingTranscript; startedAt: number } | null> {
  const meeting = listStrandedRecordings(db, userId).find((each) => each.client_staging_id === stagingId)
  if (!meeting || !isSafeId(stagingId)) return null
  const written = await readStagingFile(getStagingPath(stagingId, '.json'), stagingId).catch(() => null)
  if (written?.userId && written.userId !== userId) return null
  const file = { clientStagingId: stagingId, segments: [], title: meeting.title, surface: 'meeting-live', ...written }
  return { file, startedAt: meeting.started_at }
}
