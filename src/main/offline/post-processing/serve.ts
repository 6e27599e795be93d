/*
 * Answers the requests of the pages about post-processing by translating them into calls on the
 * queue. Each handler runs through `forUser`, and a user id named in a request is compared with
 * that user before the queue is reached. Failures come back as replies whose shape depends on the
 * request: a refusal with a code, a failed reply, or an empty list for `getQueue`. Bulk requests
 * also look up what a single request brings along itself, namely the source text and the name of
 * each transcript.
 */
import { type BulkJobsRefusal, postProcessing } from '@bridge/namespaces/post-processing'
import * as schemas from '@bridge/schemas/post-processing'
import { getCachedTranscript, getCachedTranscriptDetail } from '@main/database/cache/cached-transcripts'
import { forUser, requireSame } from '@main/database/for-user'
import { getLocalTitle } from '@main/database/local/titles'
import type { Db } from '@main/database/statements'
import { firstText } from '@main/database/stored-json'
import { findRecordingHere } from '@main/offline/recordings/here'
import { okReply, valueOr } from '@main/replies'
import { type Run, serve, withFailureReply } from '@main/serve'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { UserId } from '@shared/ids'
import { stagingIdOf } from '@shared/recordings/ids'
import { NO_USER, refusal } from '@shared/results'
import { computeEtaSeconds, resolveAudioDurationSeconds } from './estimate'
import type { PostProcessingQueue } from './queue'

/**
 * Keyed by the refusal codes of `decidePostProcessingRetry`; a new code there needs a sentence
 * here.
 */
const RETRY_REFUSALS = {
  NOT_FOUND: 'This job is gone',
  FORBIDDEN: 'This job belongs to another user',
  NOT_FAILED: 'Only a failed job can be tried again',
}

export function servePostProcessing(queue: PostProcessingQueue): Unsubscribe {
  return serve(postProcessing, {
    enqueue: {
      args: [schemas.newJob],
      run: refusedAsValue(
        forUser((_db, userId, job) => ({
          queueItemId: queue.enqueue({ ...job, userId: requireSame(userId, job.userId) }),
        })),
      ),
    },
    enqueueBulk: {
      args: [schemas.bulkJobs],
      run: refusedAsValue(
        forUser((db, userId, { transcriptIds, ...job }) => {
          // Called for its check alone. The jobs below are queued under `userId`, not under the id
          // from the request.
          requireSame(userId, job.userId)
          return {
            jobIds: transcriptIds.map((transcriptId) => {
              // Read now and stored with the job, so the job carries the text as it was cached
              // when it was queued.
              const sourceText = resolveSourceTextFromCache(db, userId, transcriptId)
              // A name in the request applies to all the transcripts; without one, each is looked
              // up separately.
              const displayName = job.displayName ?? nameOf(db, userId, transcriptId)
              return queue.enqueue({ ...job, userId, transcriptId, sourceText, displayName })
            }),
          }
        }),
      ),
    },
    estimateBulk: {
      args: [schemas.bulkEstimate],
      run: refusedAsValue(
        forUser((db, userId, { transcriptIds, togglesJson }) => {
          // An unknown length counts as 0 and still goes through `computeEtaSeconds`. For lengths
          // of 600 and unknown, the sum is the estimate for 600 plus the one for 0.
          const lengths = transcriptIds.map((id) => resolveAudioDurationSeconds(db, userId, id) ?? 0)
          return { etaSeconds: lengths.reduce((sum, length) => sum + computeEtaSeconds(togglesJson, length), 0) }
        }),
      ),
    },
    getQueue: {
      args: [schemas.ofUser],
      run: valueOr(
        [],
        forUser((_db, userId, named) => queue.listForUser(requireSame(userId, named.userId))),
      ),
    },
    getJob: {
      args: [schemas.oneJob],
      run: okReply(
        forUser((_db, userId, { queueItemId }) => ({ job: queue.getJob(queueItemId, userId) })),
        'DB_NOT_AVAILABLE',
      ),
    },
    cancel: {
      args: [schemas.ownJob],
      run: okReply(
        forUser((_db, userId, job) => {
          // The queue answers false for a missing, ended or foreign job alike, so the error names
          // all three possibilities.
          if (queue.cancel(job.queueItemId, requireSame(userId, job.userId))) return
          throw new AppError('NOT_FOUND', 'job not found, already terminal, or owned by another user')
        }),
        'DB_NOT_AVAILABLE',
      ),
    },
    retry: {
      args: [schemas.ownJob],
      run: withFailureReply(
        forUser((_db, userId, job) => {
          const decision = queue.retry(job.queueItemId, requireSame(userId, job.userId))
          // The codes of the decision go out unchanged, with a sentence added for the user.
          return decision.ok ? { ok: true } : refusal(decision.code, RETRY_REFUSALS[decision.code])
        }),
        (error) => refusal(errorCode(error) === NO_USER.code ? 'NO_USER' : 'DB_NOT_AVAILABLE', errorMessage(error)),
      ),
      refuse: () => refusal('NOT_FOUND', 'queueItemId and userId are required'),
    },
  })
}

/**
 * Turns a thrown error into a `BulkJobsRefusal` value. `NoInfer` keeps `Reply` from being inferred
 * from `run`, and `Exclude` limits `run` to the successful part of the reply, since the refusal is
 * added here.
 */
function refusedAsValue<Args extends unknown[], Reply>(
  run: Run<Args, Exclude<NoInfer<Reply>, BulkJobsRefusal>>,
): Run<Args, Reply> {
  return withFailureReply<Args, Reply>(run, (error) => {
    const code = errorCode(error)
    // The two codes that the pages can tell apart pass through; any other failure is reported as
    // `DB_NOT_AVAILABLE`, with its own message kept.
    const known = code === 'NO_USER' || code === 'BAD_INPUT' ? code : 'DB_NOT_AVAILABLE'
    return { error: errorMessage(error), code: known } satisfies BulkJobsRefusal as Reply
  })
}

/** For a transcript of which the job finds no lines. */
function resolveSourceTextFromCache(db: Db, userId: UserId, transcriptId: string): string {
  const detail = getCachedTranscriptDetail(db, userId, transcriptId)
  return firstText(detail?.text, detail?.fullText) ?? ''
}

function nameOf(db: Db, userId: UserId, transcriptId: string): string | null {
  const stagingId = stagingIdOf(transcriptId)
  // An id with a staging id belongs to a local recording: its name is the local title, and null if
  // the recording is not found here. The cache of listed transcripts is not consulted for it.
  if (stagingId) return findRecordingHere(db, userId, stagingId) && getLocalTitle(db, stagingId)
  const listed = getCachedTranscript(db, userId, transcriptId)
  // The file name comes before the suggested name.
  return firstText(listed?.fileName, listed?.suggestedTranscriptName)
}
