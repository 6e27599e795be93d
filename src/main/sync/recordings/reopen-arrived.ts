import { randomUUID } from 'node:crypto'
import type { Db } from '@main/database/statements'
import { enqueueSyncRow } from '@main/database/sync/pending-sync'
import { markMediaUploadPending, markSynced } from '@main/database/sync/pending-sync-states'
import type { StagingId, UserId } from '@shared/ids'
import { atLeast, type SyncLevel } from '@shared/recordings/levels'
import type { Seconds } from '@shared/time/durations'
import { tellLevel } from './level-in-cloud'

interface ArrivedRecording {
  clientStagingId: StagingId
  userId: UserId
  stagingJsonPath: string
  audioPath: string | null
  durationSec?: Seconds
  name?: string | null
  cloudTranscriptId: string
}

/**
 * A recording that has arrived has no row any more. It gets one again, so that what the cloud lacks of this level follows
 * its words.
 */
export function reopenArrivedRecording(db: Db, recording: ArrivedRecording, level: SyncLevel): void {
  const id = randomUUID()
  enqueueSyncRow(db, {
    id,
    user_id: recording.userId,
    client_staging_id: recording.clientStagingId,
    staging_json_path: recording.stagingJsonPath,
    staging_audio_path: recording.audioPath,
    duration_seconds: recording.durationSec ?? 0,
    language: 'auto',
    stt_model_id: 'unknown',
    sync_scope: level,
    source_filename: recording.name ?? null,
  })
  markSynced(db, id, recording.cloudTranscriptId, null)
  if (atLeast(level, 'audio')) markMediaUploadPending(db, id)
  // What it was before plays no part.
  tellLevel(db, id, recording.cloudTranscriptId, 'local')
}
