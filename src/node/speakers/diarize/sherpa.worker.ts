/*
 * Does the work of one job inside a worker process. The type of the job picks the engine run or
 * the linking of clusters, and the outcome goes back as one reply. Errors are posted as messages,
 * which `#run` throws again in the parent.
 */
import { serveParent } from '@node/processes/worker-side'
import { errorMessage } from '@shared/errors'
import { runEmbed, runWindow } from './engine-runs'
import { labelWindowedDiarization } from './label'
import { type SherpaWorkerJob, type SherpaWorkerResult, sherpaWorker } from './protocol'

serveParent(sherpaWorker, async (job, post) => {
  try {
    post({ type: 'complete', ...(await run(job)) })
  } catch (error) {
    post({ type: 'error', message: errorMessage(error) })
  }
})

async function run(job: SherpaWorkerJob): Promise<Omit<SherpaWorkerResult, 'type'>> {
  switch (job.type) {
    case 'diarize':
      return { window: await runWindow(job) }
    case 'label':
      return { labelled: labelWindowedDiarization(job.results, job) }
    case 'embed':
      return { embeddings: await runEmbed(job) }
  }
}
