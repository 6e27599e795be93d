/*
 * Connects the transcription queue to two bridge namespaces and forwards its job events to the
 * window. The request handlers run through `forUser`, which supplies the database and the user id,
 * so the queue works on behalf of that user and the page sends no more than a job id or a path.
 * Events take the other direction, from the queue to `broadcast`.
 */
import { hubJobs } from '@bridge/namespaces/offline/hub'
import { transcriptionQueue } from '@bridge/namespaces/offline/queue'
import { id } from '@bridge/schemas/common'
import { forUser } from '@main/database/for-user'
import { getTranscribeJob } from '@main/database/local/transcribe-queue'
import type { Db } from '@main/database/statements'
import { getOwnFolder } from '@main/files/own-folders'
import { combineStops } from '@main/lifecycle'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import { getCurrentUserId } from '@main/session'
import { broadcast } from '@main/window/push'
import type { Unsubscribe } from '@shared/events'
import type { UserId } from '@shared/ids'
import { findJobForRecording, SAVED } from './find-jobs'
import type { OfflineTranscribeQueue } from './queue'

/**
 * The two registrations and the event subscription end together, through the one function returned
 * here.
 */
export function serveQueue(queue: OfflineTranscribeQueue): Unsubscribe {
  const list = (_db: Db, userId: UserId) => queue.list(userId)
  const cancelAll = (_db: Db, userId: UserId) => ({ cancelled: queue.cancelAllQueued(userId) })
  // The queue takes the job id before the user id, the reverse of the order in which the handlers
  // receive them.
  const retry = (_db: Db, userId: UserId, jobId: string) => queue.retry(jobId, userId)
  const removeFailed = (_db: Db, userId: UserId, jobId: string) => ({ ok: queue.removeFailed(jobId, userId) })
  const cancel = (_db: Db, userId: UserId, jobId: string) => ({ ok: queue.cancel(jobId, userId) })
  return combineStops(
    serve(transcriptionQueue, {
      list: valueOr([], forUser(list)),
      cancelAll: valueOr({ cancelled: 0 }, forUser(cancelAll)),
    }),
    serve(hubJobs, {
      cancelQueuedJob: { args: [id], run: valueOr({ ok: false }, forUser(cancel)) },
      retryFailedJob: { args: [id], run: forUser(retry) },
      removeFailedJob: { args: [id], run: valueOr({ ok: false }, forUser(removeFailed)) },
      savedJobForRecording: { args: [id], run: valueOr(null, forUser(findOwnSavedJob)) },
    }),
    queue.on('job-update', (event) => {
      // The owner is compared at each event, so after a change of user the jobs of the previous
      // one go on without being shown.
      if (event.userId === getCurrentUserId()) broadcast(hubJobs.onJobUpdate, event)
    }),
  )
}

/**
 * The search by path is given no user id. The job it finds is therefore looked up again with the
 * id of this user, and without a row the answer is null.
 */
function findOwnSavedJob(db: Db, userId: UserId, path: string) {
  const match = findJobForRecording(db, path, getOwnFolder('recordings'), SAVED)
  return match && getTranscribeJob(db, userId, match.jobId) ? match : null
}
