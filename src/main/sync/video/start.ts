/*
 * Builds the two halves of video sync, the precompressor and the upload legs, and ties them to the
 * rest of the application. Requests from pages and newly attached videos are accepted as soon as
 * the service is created, but timed work begins only in `afterStartUp`. Both halves share the one
 * precompressor, so that an upload can wait for a copy already being made.
 */
import { videoLeg } from '@bridge/namespaces/offline/video-leg'
import * as schemas from '@bridge/schemas/video-leg'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import type { Service, Stop } from '@main/lifecycle'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { refusal } from '@shared/results'
import { SyncVideoLegs } from './legs'
import { SyncVideoPrecompressor } from './precompressor'

export function startSyncVideo({ recordings }: { recordings: LocalRecordings }): Service {
  const precompressor = new SyncVideoPrecompressor()
  const legs = new SyncVideoLegs({ precompressor })
  const stopServing = serveVideoLeg(legs, precompressor)
  // A new video is passed on as `requeue`, so it is queued even if the recording already has a row
  // from an earlier one.
  const unsubscribe = recordings.events.on('video-attached', (row, isNew) =>
    runInBackground('[sync-video-precompress] queueing', () =>
      precompressor.queueAfterAttach(getDatabase(), row, isNew),
    ),
  )
  return {
    afterStartUp() {
      // Goes first because it resets the rows marked as running, which should happen before the
      // legs set to work.
      precompressor.start()
      legs.start()
    },
    async stop() {
      // Sources of new work are shut before the workers, so nothing is queued or requested while
      // these wind down.
      unsubscribe()
      await stopServing()
      // Both are told at once: the copy is aborted even while the legs are still finishing.
      await Promise.all([legs.stop(), precompressor.stop()])
    },
  }
}

export function serveVideoLeg(legs: SyncVideoLegs, precompressor: SyncVideoPrecompressor): Stop {
  return serve(videoLeg, {
    videoLegControl: {
      args: [schemas.videoLegControl],
      refuse: () => refusal('INVALID_INPUT', 'clientStagingId and a known action are required'),
      run: okReply(
        forUser((db, userId, { clientStagingId, action }) => {
          // What `control` returns is passed on as it is; for the cancel, returning nothing means
          // success.
          if (action !== 'cancel-prepare') return legs.control(db, userId, clientStagingId, action)
          if (precompressor.cancel(db, userId, clientStagingId)) return
          return refusal('NOT_FOUND', 'No video is being prepared for this recording')
        }),
      ),
    },
  })
}
