/** A queued file becomes a recording on this computer. */
import type { QueueJobResult } from '@bridge/namespaces/offline/hub'
import type { Db } from '@main/database/statements'
import { markReadyForSync } from '@main/database/sync/pending-sync-states'
import { withTemporaryFolder } from '@main/files/temporary'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { emitLocalRecordingsChanged } from '@main/offline/recordings/changes'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { RunningJob } from '../queue/job'
import { runFollowUpWork } from './follow-up'
import { keepLivePreview } from './live-preview'
import type { WorkerNeeds } from './needs'
import { type JobOptions, jobOptions } from './options'
import { statSource } from './store-media'
import { storeRecording, type TranscribedFile } from './store-recording'

const log = createLogger('hub-transcribe')

const NO_SPEECH = 'No speech was found in this file. Check that somebody can be heard in it, or choose another file.'

export async function runHubJob(needs: WorkerNeeds, job: RunningJob): Promise<QueueJobResult> {
  const options = jobOptions.parse(job.opts)
  const { recording, failedCollectionIds } = await withTemporaryFolder(async (folder) => {
    const file = await transcribeFile(needs, job, options, folder)
    job.abortSignal.throwIfAborted()
    return storeRecording(needs, file)
  })
  try {
    await runFollowUpWork(needs, job, recording, options.translateTo)
    job.abortSignal.throwIfAborted()
    return { clientStagingId: recording.clientStagingId, failedCollectionIds }
  } finally {
    releaseForSync(needs.db, recording)
  }
}

async function transcribeFile(
  { transcriber }: WorkerNeeds,
  job: RunningJob,
  options: JobOptions,
  folder: string,
): Promise<TranscribedFile> {
  const source = await statSource(job.audioPath)
  const transcribed = await transcriber
    .transcribe({
      ...options,
      audioPath: job.audioPath,
      folder,
      signal: job.abortSignal,
      onProgress: ({ percent, stage }) => job.emitProgress(percent, stage),
    })
    .catch((error: unknown) => ({ result: keepLivePreview(job, options, error), workingAudioPath: null }))
  // A screen recording is worth keeping for its picture.
  if (transcribed.result.segments.length === 0 && job.sourcePanel !== 'screen-recording') {
    throw new AppError('NO_SPEECH', NO_SPEECH)
  }
  return { ...transcribed, job, options, folder, source }
}

/** A row that cannot be written now is released at the next start. */
function releaseForSync(db: Db, { userId, clientStagingId }: EnrichedRecording): void {
  try {
    if (markReadyForSync(db, userId, clientStagingId)) emitLocalRecordingsChanged()
  } catch (error) {
    log.warn(`could not release ${clientStagingId} for sync:`, error)
  }
}
