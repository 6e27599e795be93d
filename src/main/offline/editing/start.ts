/*
 * Starts the Trash and the trimming of local recordings and keeps both tidy in the background.
 * Trims interrupted earlier are recovered at once, while the sweep of old trim backups and the
 * reserve wait for `afterStartUp`. The purge of the Trash runs when the user changes and, like the
 * sweep, on a timer. Stopping ends the timers and the serving of trims before it waits for the
 * trims under way.
 */
import { localTrash } from '@bridge/namespaces/offline/queue'
import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import { forUser } from '@main/database/for-user'
import { combineStops, type Service } from '@main/lifecycle'
import { BY_STAGING_ID, forRecording } from '@main/offline/recordings/for-recording'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId, onUserChanged } from '@main/session'
import { HOUR } from '@shared/time/durations'
import { deleteListedRecording, deleteTrashedLocalRecordingForever } from './trash/delete'
import { purgeExpiredLocalTrash } from './trash/purge'
import { keepReserve } from './trash/reserve'
import { listLocalTrash, restoreLocalRecording, trashLocalRecording } from './trash/trash'
import { serveTrims } from './trim/serve'
import { RecordingTrims } from './trim/trims'

/**
 * How long a recording stays in the Trash is decided by the purge itself. This only sets how late
 * an expired one may be noticed.
 */
const PURGE_INTERVAL_MS = 6 * HOUR

export function startEditing({ recordings }: { recordings: LocalRecordings }): Service & { stop(): Promise<void> } {
  const trims = new RecordingTrims(recordings.busy)
  serveTrash(recordings)
  // At once: until then, such a recording may have a transcript that does not fit its sound.
  runInBackground('[trim-recording] recovery', () => trims.recover(getDatabase()))
  // Takes the user at the time it runs, so one timer serves whoever is signed in. With nobody
  // signed in it does nothing.
  const purge = () =>
    runInBackground('[local-trash] purge: reading Trash', () => {
      const userId = getCurrentUserId()
      return userId && purgeExpiredLocalTrash(recordings, getDatabase(), userId)
    })
  const sweepTrims = () => runInBackground('[trim-recording] sweep', () => trims.sweepExpiredTrimBackups(getDatabase()))
  // `unref` keeps these timers from holding the process open. The first tick comes only after a
  // full interval, so earlier runs need the other triggers.
  const timers = [purge, sweepTrims].map((work) => setInterval(work, PURGE_INTERVAL_MS).unref())
  const stopServing = combineStops(serveTrims(trims), onUserChanged(purge), () => timers.forEach(clearInterval))
  return {
    afterStartUp() {
      sweepTrims()
      runInBackground('[local-trash] reserve', keepReserve)
    },
    async stop() {
      // No new trim may be requested while the running ones are awaited.
      stopServing()
      await trims.stop()
    },
  }
}

/**
 * Most handlers go through `forRecording`, which hands them the row. `deleteLocalRow` takes the
 * bare id, because the library also lists meetings that were never saved and have no row. Deleting
 * forever is the stricter way: it refuses a recording that is not in the Trash.
 */
function serveTrash(recordings: LocalRecordings): void {
  serve(localTrash, {
    trashLocalRow: {
      ...BY_STAGING_ID,
      run: okReply(
        forRecording((db, row) => trashLocalRecording(recordings, db, row)),
        'WRITE_FAILED',
      ),
    },
    restoreLocalRow: {
      ...BY_STAGING_ID,
      run: okReply(
        forRecording((db, row) => restoreLocalRecording(recordings, db, row)),
        'WRITE_FAILED',
      ),
    },
    listTrashedLocal: okReply(
      forUser(async (db, userId) => ({ rows: await listLocalTrash(recordings, db, userId) })),
      'QUERY_FAILED',
    ),
    deleteLocalRow: {
      ...BY_STAGING_ID,
      run: okReply(
        forUser((db, userId, stagingId) => deleteListedRecording(recordings, db, userId, stagingId)),
        'WRITE_FAILED',
      ),
    },
    deleteLocalRowForever: {
      ...BY_STAGING_ID,
      run: okReply(
        forRecording((db, row) => deleteTrashedLocalRecordingForever(recordings, db, row)),
        'WRITE_FAILED',
      ),
    },
  })
}
