/** Finishes the recordings that an earlier process was storing when it was killed, or when the disk filled up. */
import { existsSync, readFileSync } from 'node:fs'
import { listStoringJobs, markJobStored, type StoringJobRow } from '@main/database/local/transcribe-queue'
import { backfillStagingAudioPath } from '@main/database/sync/pending-sync'
import { withTemporaryFolder } from '@main/files/temporary'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { getStagingPath } from '@main/offline/recordings/staging-file'
import { createLogger } from '@node/log'
import * as z from 'zod'
import { removeJobFile } from '../queue/job-files'
import { enterRecording } from './enter-recording'
import type { WorkerNeeds } from './needs'
import { jobOptions } from './options'
import { getMediaPath, statSource, storeMedia } from './store-media'

const log = createLogger('hub-transcribe')

const storedFacts = z.object({ durationSeconds: z.number(), language: z.string() })

type Needs = Pick<WorkerNeeds, 'db' | 'recordings' | 'completeRecording'>

/**
 * Lists each recording whose transcript reached the disk. Call it before the queue is made, which counts a job as
 * completed when its recording is listed. Returns the slow rest of the work, which copies the media.
 */
export function recoverInterruptedRecordings(needs: Needs): () => Promise<void> {
  const jobs = listStoringJobs(needs.db).filter((job) => {
    try {
      if (enterIfWritten(needs, job)) return true
      markJobStored(needs.db, job.job_id)
      return false
    } catch (error) {
      log.warn(`could not list the recording of job ${job.job_id}:`, error)
      return false
    }
  })
  return async () => {
    for (const job of jobs) {
      await needs.recordings.busy.whileClaimed(job.client_staging_id, 'transcribe', () => finishMedia(needs, job))
    }
  }
}

function enterIfWritten(needs: Needs, job: StoringJobRow): boolean {
  const recording = recordingOf(job)
  if (!existsSync(recording.stagingJsonPath)) return false
  const facts = storedFacts.parse(JSON.parse(readFileSync(recording.stagingJsonPath, 'utf8')))
  enterRecording(needs, recording, jobOptions.parse(JSON.parse(job.opts)), facts)
  return true
}

async function finishMedia({ db, completeRecording }: Needs, job: StoringJobRow): Promise<void> {
  const { audio_path: sourcePath, user_id: userId, client_staging_id: stagingId } = job
  const mediaPath = getMediaPath(stagingId, sourcePath)
  if (existsSync(mediaPath)) backfillStagingAudioPath(db, userId, stagingId, mediaPath)
  else if ((await statSource(sourcePath)).version === job.sourceVersion) {
    await withTemporaryFolder((folder) =>
      storeMedia(db, recordingOf(job), { sourcePath, workingAudioPath: null, folder }),
    )
  }
  await completeRecording(userId, job.job_id)
  markJobStored(db, job.job_id)
  await removeJobFile(sourcePath)
}

function recordingOf({ user_id: userId, client_staging_id: clientStagingId }: StoringJobRow): EnrichedRecording {
  return { userId, clientStagingId, stagingJsonPath: getStagingPath(clientStagingId, '.json') }
}
