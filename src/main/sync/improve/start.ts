import { offlineCloudImprove } from '@bridge/namespaces/offline/cloud-improve'
import { stagingId } from '@bridge/schemas/common'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { getOwnFolder } from '@main/files/own-folders'
import { combineStops } from '@main/lifecycle'
import type { LiveSession } from '@main/offline/live-session/start'
import { onCloudRecordingDeleted, onLocalRecordingsChanged } from '@main/offline/recordings/changes'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply, valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import type { Milliseconds } from '@shared/time/durations'
import type { OfflineSyncService } from '../recordings/service'
import { CloudImproveRunner } from './runner'

interface Needs {
  recordings: LocalRecordings
  sync: Pick<OfflineSyncService, 'syncNow'>
  liveSession: Pick<LiveSession, 'saver'>
  pollMs?: Milliseconds
}

export function startCloudImprove({ recordings, sync, liveSession: { saver }, pollMs }: Needs) {
  const runner = new CloudImproveRunner({ db: getDatabase(), busy: recordings.busy, sync, pollMs })
  const resume = () =>
    runInBackground('[cloud-improve] the waits', () => runner.resumeAll(getOwnFolder('offline-staging')))
  saver.setCloudImproveRunner(runner)
  const stop = combineStops(
    () => saver.setCloudImproveRunner(null),
    serveRunner(runner),
    recordings.events.on('trashed', (row) => runner.forget(row.client_staging_id)),
    recordings.events.on('deleting', (row) => runner.forget(row.client_staging_id)),
    onLocalRecordingsChanged(() => runner.startFinished()),
    onCloudRecordingDeleted((userId, transcriptId) => runner.forgetCloudCopy(userId, transcriptId)),
    onUserChanged((userId, previous) => {
      if (previous) runner.leaveRunsOf(previous)
      if (userId) resume()
    }),
  )
  return {
    afterStartUp: () => {
      if (getCurrentUserId()) resume()
    },
    async stop() {
      stop()
      await runner.stop()
    },
  }
}

function serveRunner(runner: CloudImproveRunner) {
  const args: [typeof stagingId] = [stagingId]
  return serve(offlineCloudImprove, {
    quote: { args, run: okReply((_caller, id) => runner.quote(id)) },
    status: { args, run: valueOr(null, (_caller, id) => runner.status(id)) },
    request: { args, run: okReply((_caller, id) => runner.request(id)) },
    cancel: { args, run: okReply((_caller, id) => runner.cancel(id)) },
    undo: { args, run: okReply((_caller, id) => runner.undo(id), 'WRITE_FAILED') },
  })
}
