import { randomUUID } from 'node:crypto'
import { pingHealth } from '@main/cloud/reachability'
import { type Db, transaction } from '@main/database/statements'
import { enqueueSyncRow, getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import {
  markOptInToCloudSync,
  reopenKeptLocalRowForCloudSync,
  setSyncScope,
} from '@main/database/sync/pending-sync-levels'
import {
  markMediaUploadPending,
  markSynced,
  resetNetworkFailedRowToPending,
} from '@main/database/sync/pending-sync-states'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { atLeast, normalizeSyncLevel } from '@shared/recordings/levels'
import { delay } from '@shared/time/delay'
import type { Milliseconds } from '@shared/time/durations'
import type { OfflineSyncService } from '../recordings/service'
import type { ImprovableRecording } from './recording'
import { ImproveStop } from './stop'

interface Upload {
  sync: Pick<OfflineSyncService, 'flushOnce'>
  signal: AbortSignal
  pollMs: Milliseconds
}

/** Sends the sound as the recording's own upload. Resolves when it has arrived. */
export async function sendSound(db: Db, recording: ImprovableRecording, upload: Upload): Promise<void> {
  const { sync, signal, pollMs } = upload
  const { userId, clientStagingId } = recording
  // Otherwise the recording would go up at some later time, when nobody waits for it any more.
  if (!(await pingHealth())) throw new ImproveStop('OFFLINE', 'The cloud service does not answer')
  transaction(db, () => bindForCloud(db, recording))
  emitLocalRecordingsChanged()
  for (;;) {
    await sync.flushOnce()
    signal.throwIfAborted()
    const row = getSyncRowByStagingId(db, userId, clientStagingId)
    if (!row || (row.state === 'synced' && row.server_transcript_id && !row.media_upload_pending)) return
    if (row.state === 'failed') throw new ImproveStop('UPLOAD_FAILED', row.error_text ?? 'The upload failed')
    if (!atLeast(normalizeSyncLevel(row.sync_scope, 'local'), 'audio')) {
      throw new ImproveStop('PRIVATE', 'The sound of this recording stays on this computer')
    }
    if (!(await pingHealth())) throw new ImproveStop('UPLOAD_FAILED', 'The connection was lost')
    await delay(pollMs, signal)
  }
}

/** Only here is the level raised: when the person lowers it afterwards, that counts. */
function bindForCloud(db: Db, recording: ImprovableRecording): void {
  const { userId, clientStagingId: id } = recording
  const row = getSyncRowByStagingId(db, userId, id)
  if (!row) {
    oweSoundOfSynced(db, recording)
    return
  }
  if (!reopenKeptLocalRowForCloudSync(db, userId, id, 'audio') && !markOptInToCloudSync(db, userId, id, 'audio')) {
    if (!atLeast(normalizeSyncLevel(row.sync_scope), 'audio')) setSyncScope(db, userId, id, 'audio')
  }
  if (row.server_transcript_id) markMediaUploadPending(db, row.id)
  resetNetworkFailedRowToPending(db, row.id)
}

/** The words have arrived and the row has gone. It comes back for the sound. */
function oweSoundOfSynced(db: Db, recording: ImprovableRecording): void {
  const { userId, clientStagingId, stagingJsonPath, audioPath, durationSec, name, cloudTranscriptId } = recording
  const id = randomUUID()
  enqueueSyncRow(db, {
    id,
    user_id: userId,
    client_staging_id: clientStagingId,
    staging_json_path: stagingJsonPath,
    staging_audio_path: audioPath,
    duration_seconds: durationSec,
    language: 'auto',
    stt_model_id: 'unknown',
    sync_scope: 'audio',
    source_filename: name,
  })
  markSynced(db, id, cloudTranscriptId, null)
  markMediaUploadPending(db, id)
}
