/*
 * Gives each local transcription job a row. The fixed part, with title, buttons and click, is
 * built first, and the part that depends on progress is spread over it. Cancelling and queued jobs
 * are settled before the stage is looked at. After that the enriching stage is told in tokens and
 * every other stage in percent.
 */
import type { GenerationProgress } from '@bridge/namespaces/offline/hub'
import { getT } from '@renderer/lib/i18n'
import type { TranscriptionJob } from '@renderer/lib/local-mode/transcriptions'
import { describeTranscriptionProgress } from '@renderer/lib/progress/progress-line'
import { tokensPerSecond } from '@renderer/lib/progress/token-rate'
import { MINUTE } from '@shared/time/durations'
import type { ActivityInput } from '../input'
import { type ActivityItem, action } from '../items'
import { describeEnrich, stageLabel } from '../texts'
import { activityWords } from '../words'

/** A slow computer takes long for few tokens, a fast one writes many in no time. Only both together are a runaway. */
const RUNAWAY = { elapsedMs: 10 * MINUTE, tokens: 20_000 }

type Progress = Pick<ActivityItem, 'status' | 'stage' | 'progress' | 'indeterminate' | 'warning'>

export function transcriptionRows({ transcriptionJobs, actions, now }: ActivityInput): ActivityItem[] {
  return transcriptionJobs.map((job) => ({
    id: `transcription:${job.jobId}`,
    kind: 'transcription',
    title: job.displayName || getT(activityWords).t('activityLocalTranscription'),
    updatedAt: job.updatedAt,
    actions: job.status === 'cancelling' ? [] : [action('cancel', () => actions.cancelTranscription(job.jobId))],
    onClick: () => actions.openSourcePanel(job.sourcePanel),
    ...progressOf(job, now),
  }))
}

function progressOf(job: TranscriptionJob, now: number): Progress {
  const { t } = getT(activityWords)
  const { status, position, percent, samples, enrich } = job
  // This comes first because a job being cancelled may still carry a stage and a percentage, which
  // would make it look as if it went on. Its row has no cancel button either.
  if (status === 'cancelling') return { status: 'active', stage: t('activityCancelling'), indeterminate: true }
  if (status === 'queued') {
    // A position of 0 or none gives the plain queued text; a position of 2 is told as a count of
    // 2.
    return { status: 'waiting', stage: position ? t('activityQueuedAhead', { count: position }) : t('activityQueued') }
  }

  const label = stageLabel(job.stage)
  // The length of the model's output is unknown, so there is no percentage.
  if (job.stage === 'enriching') {
    return {
      status: 'active',
      indeterminate: true,
      stage: enrich ? describeEnrich(enrich, tokensPerSecond(job.tokenSamples, now)) : label,
      warning: enrich && isRunaway(enrich) ? t('activityEnrichRunaway') : undefined,
    }
  }
  const stage = describeTranscriptionProgress({ label, percent, samples, now })
  return { status: 'active', stage, progress: percent ?? undefined, indeterminate: percent === null }
}

/**
 * Both limits are inclusive, and thinking counts as much as writing. 12 minutes with 15,000
 * thought and 6,000 response tokens is a runaway; 12 minutes with 5,000 in all is not.
 */
function isRunaway({ elapsedMs, thoughtTokens, responseTokens }: GenerationProgress): boolean {
  return elapsedMs >= RUNAWAY.elapsedMs && thoughtTokens + responseTokens >= RUNAWAY.tokens
}
