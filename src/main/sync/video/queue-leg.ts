/** When a recording's screen video and screenshots start to follow it to the cloud, and when they no longer may. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { requestCloud } from '@main/cloud/client'
import type { Db } from '@main/database/statements'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { readSyncState, writeSyncState } from '@main/database/sync/sync-state'
import { enqueueVideoLeg, getVideoLeg, releaseWithheldVideoLeg, withholdVideoLeg } from '@main/database/sync/video-legs'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { readStagingFile } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import type { TranscriptReply } from '@shared/cloud/transcripts'
import type { Media } from '@shared/cloud/uploads'
import type { StagingId, UserId } from '@shared/ids'
import { normalizeSyncLevel } from '@shared/recordings/levels'
import { isFinalRefusal } from '@shared/upload/retry'
import { attachedScreenVideoFromStaging, attachedScreenVideoOf, planLocalSyncLegs } from '../recordings/legs'
import { listSyncedRecordingsWithStaging, type SyncedRecordingFile } from '../recordings/speaker-names'
import { transferEvents } from '../transfer-events'

const log = createLogger('local-sync-video')

const API = '/api/v1/protected'

/** To be called before the row of an arrived recording goes: nothing else knows then that a video is to follow. */
export async function maybeQueueVideoLeg(db: Db, row: OfflineSyncRow, serverMediaId: string): Promise<void> {
  const hasVideo = (await attachedScreenVideoOf(row)) !== null
  if (!planLocalSyncLegs(normalizeSyncLevel(row.sync_scope, 'local'), hasVideo).videoLeg) return
  const { client_staging_id: clientStagingId, user_id: userId, staging_json_path: stagingJsonPath } = row
  if (enqueueVideoLeg(db, { clientStagingId, userId, serverMediaId, stagingJsonPath })) {
    log.info(`${clientStagingId}: screen video and screenshots queued for the cloud recording ${serverMediaId}`)
  }
}

/** For a recording whose level no longer sends its video. An upload that runs ends at once. */
export function cancelVideoLegs(db: Db, userId: UserId, clientStagingId: StagingId): void {
  if (!withholdVideoLeg(db, userId, clientStagingId)) return
  transferEvents.emit('video-leg-result', { clientStagingId, userId, outcome: 'failed', code: 'withheld' })
  emitLocalRecordingsChanged()
}

/** For a recording whose level sends its video again. */
export function resumeVideoLegs(db: Db, userId: UserId, clientStagingId: StagingId): void {
  releaseWithheldVideoLeg(db, userId, clientStagingId)
}

/** Once for each user: recordings that were sent whole before their screen videos could follow them. */
export async function queueEarlierVideos(db: Db, userId: UserId): Promise<void> {
  for (const recording of listSyncedRecordingsWithStaging(db, userId)) await queueEarlierVideo(db, userId, recording)
  writeSyncState(db, `screen_videos_queued:${userId}`, 'true')
}

export function hasQueuedEarlierVideos(db: Db, userId: UserId): boolean {
  return readSyncState(db, `screen_videos_queued:${userId}`) !== null
}

async function queueEarlierVideo(db: Db, userId: UserId, recording: SyncedRecordingFile): Promise<void> {
  const { clientStagingId, stagingJsonPath, serverTranscriptId } = recording
  // One that still has its row queues its video itself.
  if (getVideoLeg(db, clientStagingId) || getSyncRowByStagingId(db, userId, clientStagingId)) return
  const file = await readStagingFile(stagingJsonPath, clientStagingId).catch(() => null)
  const paths = { client_staging_id: clientStagingId, staging_json_path: stagingJsonPath, staging_audio_path: null }
  if (!file || !attachedScreenVideoFromStaging(file, paths)) return
  try {
    const path = `${API}/transcripts/${encodeURIComponent(serverTranscriptId)}` as const
    const { transcript } = (await requestCloud(path, { owner: userId })) as TranscriptReply
    const serverMediaId = transcript.mediaId
    if (normalizeSyncLevel(transcript.syncScope) !== 'everything' || !serverMediaId) return
    const media = (await requestCloud(`${API}/media/${encodeURIComponent(serverMediaId)}`, { owner: userId })) as Media
    if (media.originalVideoUrl) return
    enqueueVideoLeg(db, { clientStagingId, userId, serverMediaId, stagingJsonPath })
  } catch (error) {
    // Deleted in the cloud: nothing is to follow it.
    if (!isFinalRefusal(error) || (error as { status?: number }).status === 401) throw error
  }
}
