import type { RestoredRecording } from '@bridge/namespaces/transcript'
import { CloudError, requestCloud } from '@main/cloud/client'
import {
  deleteLocalAudioPath,
  listLocalAudioPaths,
  stagingIdFromLocalAudioPath,
} from '@main/database/local/audio-paths'
import { carryRecordingId } from '@main/database/local/carry-recording-id'
import { type Db, transaction } from '@main/database/statements'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import type { UserId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { MINUTE, SECOND } from '@shared/time/durations'
import { reconcileOfflinePendingSyncFromStaging } from './reconciler'

/** The cloud may still be storing a recording that has just arrived. */
const MIN_POINTER_AGE_MS = MINUTE
const STATUS_TIMEOUT_MS = 15 * SECOND

/** Lists a recording here again whose copy was deleted on another device. It stays on this computer from then on. */
export async function restoreLocalCopyIfCloudGone(
  db: Db,
  userId: UserId,
  transcriptId: string,
): Promise<RestoredRecording> {
  const link = listLocalAudioPaths(db, userId).find((each) => each.server_transcript_id === transcriptId)
  const stagingId = link ? stagingIdFromLocalAudioPath(link.local_audio_path) : null
  if (!link || !stagingId) return { outcome: 'not-synced-here', stagingId: null }
  const isFresh = Date.now() - link.created_at < MIN_POINTER_AGE_MS
  const status = isFresh ? 'unknown' : await cloudTranscriptStatus(userId, transcriptId)
  if (status !== 'gone') return { outcome: status === 'present' ? 'cloud-still-there' : 'unknown', stagingId }

  const { restored, alreadyPresent } = await reconcileOfflinePendingSyncFromStaging(db, userId, stagingId)
  if (restored + alreadyPresent === 0) return { outcome: 'unknown', stagingId }
  transaction(db, () => {
    deleteLocalAudioPath(db, userId, transcriptId)
    carryRecordingId(db, userId, [transcriptId], localStagingIdOf(stagingId))
  })
  emitLocalRecordingsChanged()
  return { outcome: 'restored', stagingId }
}

/** Only the service itself can say that a recording is gone. */
async function cloudTranscriptStatus(owner: UserId, transcriptId: string): Promise<'present' | 'gone' | 'unknown'> {
  const path = `/api/v1/protected/transcripts/${encodeURIComponent(transcriptId)}` as const
  return requestCloud(path, { owner, timeoutMs: STATUS_TIMEOUT_MS }).then(
    () => 'present',
    (error: unknown) => (error instanceof CloudError && error.status === 404 ? 'gone' : 'unknown'),
  )
}
