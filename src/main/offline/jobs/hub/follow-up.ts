/*
 * Starts the summary and, if a language is given, the translation of one recording, then waits for
 * both and logs what failed.
 */
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { createLogger } from '@node/log'
import type { RunningJob } from '../queue/job'
import type { WorkerNeeds } from './needs'
import { translateRecording } from './translate'

const log = createLogger('hub-transcribe')

/** The language model's work on a stored transcript. It never rejects: the transcript is good without it. */
export async function runFollowUpWork(
  needs: WorkerNeeds,
  job: RunningJob,
  recording: EnrichedRecording,
  translateTo?: string | null,
) {
  // A job that is already cancelled starts no work and reports no `enriching` stage.
  if (job.abortSignal.aborted) return
  job.emitProgress(100, 'enriching')
  const summary = needs.summaries.maybeAutoEnrich({
    ...recording,
    abortSignal: job.abortSignal,
    onGenerationProgress: (tokens) => job.emitProgress(100, 'enriching', tokens),
  })
  // Not awaited here, so both run side by side. Without a language the value is falsy, which
  // `allSettled` treats as fulfilled.
  const translation = translateTo && translateRecording(needs, recording, translateTo, job.abortSignal)
  for (const outcome of await Promise.allSettled([summary, translation])) {
    if (outcome.status === 'rejected')
      log.warn(`follow-up work on ${recording.clientStagingId} failed:`, outcome.reason)
  }
}
