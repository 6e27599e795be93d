/** When a recording's screen video and screenshots start to follow it to the cloud, and when they no longer may. */
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { Db } from '@main/database/statements'
import { enqueueVideoLeg, releaseWithheldVideoLeg, withholdVideoLeg } from '@main/database/sync/video-legs'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { createLogger } from '@node/log'
import type { StagingId, UserId } from '@shared/ids'
import { normalizeSyncLevel } from '@shared/recordings/levels'
import { planLocalSyncLegs } from '../recordings/legs'
import { transferEvents } from '../transfer-events'

const log = createLogger('local-sync-video')

/** The video of a meeting's screen, a film of which the cloud has only the sound, or what was taken of a film it has. */
export type VideoToFollow = 'screen' | 'film' | 'screenshots'

/** To be called in the same step as an arrived recording's row goes: nothing else knows then that a video is to follow. */
export function maybeQueueVideoLeg(db: Db, row: OfflineSyncRow, video: VideoToFollow | null): void {
  const { client_staging_id: clientStagingId, user_id: userId, server_media_id: serverMediaId } = row
  const level = normalizeSyncLevel(row.sync_scope, 'local')
  if (!serverMediaId || !planLocalSyncLegs(level, video !== null).videoLeg) return
  // A film goes up as it is, like one that is sent at this level from the start.
  const isSentAsItIs = video === 'film'
  const videoMediaId = video === 'screenshots' ? serverMediaId : null
  const leg = { clientStagingId, userId, serverMediaId, isSentAsItIs, videoMediaId }
  if (
    enqueueVideoLeg(db, { ...leg, stagingJsonPath: row.staging_json_path }) ||
    releaseWithheldVideoLeg(db, userId, clientStagingId)
  ) {
    log.info(`${clientStagingId}: screen video and screenshots queued for the cloud recording ${serverMediaId}`)
  }
}

/** For a recording whose level no longer sends its video. An upload that runs ends at once. Returns whether one was to follow. */
export function cancelVideoLegs(db: Db, userId: UserId, clientStagingId: StagingId): boolean {
  if (!withholdVideoLeg(db, userId, clientStagingId)) return false
  transferEvents.emit('video-leg-result', { clientStagingId, userId, outcome: 'failed', code: 'withheld' })
  emitLocalRecordingsChanged()
  return true
}
