/*
 * Answers the page's requests about a recording's video upload. Cancelling the preparation goes to
 * the precompressor, and the other actions go to the upload legs, always with the database and the
 * user that `forUser` supplies. The returned stop ends the serving.
 */
import { videoLeg } from '@bridge/namespaces/offline/video-leg'
import * as schemas from '@bridge/schemas/video-leg'
import { forUser } from '@main/database/for-user'
import type { Stop } from '@main/lifecycle'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { refusal } from '@shared/results'
import type { SyncVideoLegs } from './legs'
import type { SyncVideoPrecompressor } from './precompressor'

export function serveVideoLeg(legs: SyncVideoLegs, precompressor: SyncVideoPrecompressor): Stop {
  return serve(videoLeg, {
    videoLegControl: {
      args: [schemas.videoLegControl],
      refuse: () => refusal('INVALID_INPUT', 'clientStagingId and a known action are required'),
      run: okReply(
        forUser((db, userId, { clientStagingId, action }) => {
          if (action !== 'cancel-prepare') return legs.control(db, userId, clientStagingId, action)
          // False also covers a job of another user, which is thus answered like a missing one.
          if (precompressor.cancel(db, userId, clientStagingId)) return
          return refusal('NOT_FOUND', 'No video is being prepared for this recording')
        }),
      ),
    },
  })
}
