/*
 * Answers the pages' calls to give a meeting's recording its screen video and to list or delete
 * its screenshots, and serves the pictures under the addresses that the list hands out. Each
 * request first finds the recording, then leaves the work to the attaching or screenshot
 * functions. Only attaching claims the recording while it runs; afterwards it links the screen
 * session and tells listeners. The returned function stops both the calls and the media.
 */
import { meetingVideo } from '@bridge/namespaces/offline/queue'
import { id, stagingId } from '@bridge/schemas/common'
import * as schemas from '@bridge/schemas/local-recordings'
import { getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { updateSession } from '@main/database/uploads/recording-sessions'
import { combineStops } from '@main/lifecycle'
import { serveMedia } from '@main/offline/recordings/audio/serve-media'
import { BY_STAGING_ID, forRecording, forRecordingHere } from '@main/offline/recordings/for-recording'
import { findRecordingHere } from '@main/offline/recordings/here'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import type { Unsubscribe } from '@shared/events'
import { asStagingId } from '@shared/ids'
import { localStagingIdOf } from '@shared/recordings/ids'
import { refusal } from '@shared/results'
import { attachMeetingVideo } from './attach'
import { deleteLocalScreenshot, listLocalScreenshots, resolveStagingShotPath } from './screenshots'

export function serveMeetingVideo({ recordings: { busy, events } }: { recordings: LocalRecordings }): Unsubscribe {
  return combineStops(
    serve(meetingVideo, {
      attachMeetingVideo: {
        args: [schemas.meetingVideo],
        refuse: () => refusal('INVALID_INPUT', 'clientStagingId and screenSessionId are required'),
        run: okReply(
          forRecording(async (db, row, { screenSessionId, startsAtSec }) => {
            const { client_staging_id: stagingId, user_id: userId } = row
            // The claim covers the attaching alone; the link and the event follow after it.
            const attached = await busy.whileClaimed(stagingId, 'attach', () =>
              attachMeetingVideo(db, row, screenSessionId, startsAtSec),
            )
            // Read again, because `row` dates from before the film was made: its sound path may
            // have changed, or the recording may be gone, and then nobody is told.
            const present = getSyncRowByStagingId(db, userId, stagingId)
            // A refusal has no `alreadyAttached`. A repeated attach does have it, so the link is
            // written again, while the event's last value is true only for a new film.
            if (present && 'alreadyAttached' in attached) {
              // The page knows only for a month whose video it is.
              updateSession(db, userId, screenSessionId, { transcript_id: localStagingIdOf(stagingId) })
              events.emit('video-attached', present, !attached.alreadyAttached)
            }
            return attached
          }),
          'WRITE_FAILED',
        ),
      },
      getScreenshots: {
        ...BY_STAGING_ID,
        run: okReply(
          forRecordingHere(async (_, row) => ({ screenshots: await listLocalScreenshots(row) })),
          'READ_FAILED',
        ),
      },
      deleteScreenshot: {
        args: [stagingId, id],
        run: okReply(
          forRecordingHere((_, row, __, shotId) => deleteLocalScreenshot(row, shotId)),
          'WRITE_FAILED',
        ),
      },
    }),
    serveMedia('staging-shot', (db, userId, { stagingId, shotId }) => {
      // Looked up on every fetch, so an address stops working once the recording is no longer
      // found for this user.
      const row = findRecordingHere(db, userId, asStagingId(stagingId))
      return row && resolveStagingShotPath(row, shotId)
    }),
  )
}
