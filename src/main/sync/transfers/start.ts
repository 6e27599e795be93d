/*
 * Connects the tracker of transfers with the sync service, the events of the other workers and the
 * bridge. A request from the bridge goes to the sync service and not to the tracker, which hears
 * of it through `requested` and follows the events after that. Changes in the tracker are
 * announced by `broadcastSyncQueueState`, and `showTransfers` hands the tracker to the queue
 * snapshot. The returned `stop` ends the serving, the subscriptions and the tracker together.
 */
import { cloudRequests } from '@bridge/namespaces/offline/cloud-requests'
import * as schemas from '@bridge/schemas/cloud-requests'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { getLocalTitle } from '@main/database/local/titles'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { isSyncStoppable } from '@main/database/sync/pending-sync-levels'
import { combineStops, type Service } from '@main/lifecycle'
import { onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { nameFromFile } from '@shared/recordings/file-name'
import { refusal } from '@shared/results'
import * as z from 'zod'
import { broadcastSyncQueueState, showTransfers } from '../queue-snapshot'
import type { OfflineSyncService } from '../recordings/service'
import { findSyncStage } from '../recordings/stage'
import { stopCloudSync } from '../recordings/stop'
import { transferEvents } from '../transfer-events'
import { CloudSyncTransfers } from './transfers'

interface Transfers extends Service {
  tracker: CloudSyncTransfers
}

const ID_REQUIRED = refusal('INVALID_INPUT', 'clientStagingId is required')

export function startTransfers({
  recordings,
  sync,
}: {
  recordings: LocalRecordings
  sync: OfflineSyncService
}): Transfers {
  const tracker = new CloudSyncTransfers({
    onChange: broadcastSyncQueueState,
    // This and `lookupRow` read the database on each call, so a changed level or state counts
    // without the tracker being told of it.
    stageOf: ({ userId, clientStagingId }) => findSyncStage(getDatabase(), userId, clientStagingId),
    // Never gives null here. Without a row, `enriching` and `stoppable` are false, while the name
    // may still come from the local title.
    lookupRow({ userId, clientStagingId }) {
      const row = getSyncRowByStagingId(getDatabase(), userId, clientStagingId)
      return {
        // The screen video follows when the row is gone.
        name: getLocalTitle(getDatabase(), clientStagingId) ?? nameFromFile(row?.source_filename),
        enriching: row?.state === 'enriching',
        stoppable: row !== null && isSyncStoppable(row),
      }
    },
  })
  // Lets the local recordings ask whether a sync of a recording is running. Only the recording's
  // own entry counts, so a video that follows it does not.
  recordings.busy.isSyncAwaited = (stagingId) => tracker.isRunning(stagingId)

  const stopServing = serve(cloudRequests, {
    stopCloudSync: {
      args: [schemas.recording],
      refuse: () => ID_REQUIRED,
      run: okReply(forUser((db, userId, stagingId) => stopCloudSync(sync, db, userId, stagingId))),
    },
    syncToCloudNow: {
      args: [schemas.recording, z.string().nullish(), schemas.cloudSyncLevel.optional()],
      refuse: () => ID_REQUIRED,
      run: okReply(forUser((_db, _userId, stagingId, name, level) => sync.syncNow(stagingId, { level, name }))),
    },
  })
  // The tracker's own `stop` belongs to these: it has a timer, which could still call `onChange`
  // after the subscriptions have ended.
  return {
    tracker,
    stop: combineStops(
      stopServing,
      showTransfers(tracker),
      sync.on('requested', (recording) => tracker.begin(recording)),
      sync.on('progress', (event) => tracker.onSyncProgress(event)),
      sync.on('media-progress', (event) => tracker.onMediaProgress(event)),
      sync.on('error', (event) => tracker.onError(event)),
      sync.on('complete', (event) => tracker.onComplete(event)),
      transferEvents.on('video-leg-progress', (event) => tracker.onVideoLegProgress(event)),
      transferEvents.on('video-leg-result', (event) => tracker.onVideoLegResult(event)),
      transferEvents.on('video-prep', (event) => tracker.onVideoPrep(event)),
      transferEvents.on('cloud-check', (event) => tracker.onCloudCheck(event)),
      onLocalRecordingsChanged(() => tracker.stopWithdrawn()),
      () => tracker.stop(),
    ),
  }
}
