/*
 * Puts new lines in the staging file of a recording that exists already, parks its sync row, and
 * takes the row out of the Trash if it was there. The file comes first: if writing it fails, the
 * row is neither parked nor restored.
 */
import { clearLocalRowTrashed, getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { parkRowForRetranscribe } from '@main/database/sync/pending-sync-states'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { replaceLines } from '@main/offline/recordings/redo-backup'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { WorkerNeeds } from './needs'

/** The same file was transcribed again. Its title and speaker names stay, and it leaves the Trash. */
export async function replaceTranscript(
  { db, recordings }: WorkerNeeds,
  { userId, clientStagingId, stagingJsonPath }: EnrichedRecording,
  transcript: Pick<StagingTranscript, 'segments' | 'surface'>,
): Promise<void> {
  const row = { user_id: userId, client_staging_id: clientStagingId, staging_json_path: stagingJsonPath }
  await replaceLines(db, row, () => ({ ...transcript, speakersPending: undefined, trashedAt: undefined }))
  parkRowForRetranscribe(db, userId, clientStagingId)
  const parked = getSyncRowByStagingId(db, userId, clientStagingId)
  if (!parked?.trashed_at) return
  clearLocalRowTrashed(db, userId, clientStagingId)
  // Listeners receive the row as it was read before its Trash mark was cleared.
  recordings.events.emit('restored', parked)
}
