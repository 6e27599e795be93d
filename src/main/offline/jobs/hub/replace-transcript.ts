import { clearLocalRowTrashed, getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { parkRowForRetranscribe } from '@main/database/sync/pending-sync-states'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { replaceLines } from '@main/offline/recordings/redo-backup'
import { changeStagingFile } from '@main/offline/recordings/staging-file'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { WorkerNeeds } from './needs'

/** The same file was transcribed again. Its title and speaker names stay, and it leaves the Trash. */
export async function replaceTranscript(
  { db, recordings }: WorkerNeeds,
  { userId, clientStagingId, stagingJsonPath }: EnrichedRecording,
  transcript: Pick<StagingTranscript, 'segments'>,
): Promise<void> {
  const replaced = { ...transcript, speakersPending: undefined, trashedAt: undefined }
  await changeStagingFile(stagingJsonPath, clientStagingId, (file) => replaceLines(db, userId, file, replaced))
  parkRowForRetranscribe(db, userId, clientStagingId)
  const row = getSyncRowByStagingId(db, userId, clientStagingId)
  if (!row?.trashed_at) return
  clearLocalRowTrashed(db, userId, clientStagingId)
  recordings.events.emit('restored', row)
}
