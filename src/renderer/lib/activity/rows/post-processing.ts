/*
 * Gives each post-processing job one row, whose look and buttons follow the job's status. The row
 * keeps one id through all states, so a job that is retried stays the same row. Queued and running
 * jobs can be cancelled, and ended ones can be dismissed.
 */
import { getT } from '@renderer/lib/i18n'
import type { PostProcessingItem } from '@renderer/lib/post-processing/store'
import type { ActivityInput } from '../input'
import { type ActivityItem, action } from '../items'
import { formatEta } from '../texts'
import { activityWords } from '../words'

export function postProcessingRows({ postProcessing, actions }: ActivityInput): ActivityItem[] {
  const { t } = getT(activityWords)
  return postProcessing.map((job) => {
    const id = `post-processing:${job.queueItemId}`
    const row = {
      id,
      kind: 'post-processing',
      title: job.displayName || t('activityPostProcessing'),
      updatedAt: job.completedAt ?? 0,
      onClick: () => actions.openPostProcessingTranscript(job),
    } as const
    const cancel = action('cancel', () => actions.cancelPostProcessing(job.queueItemId))
    const retry = action('retry', () => actions.retryPostProcessing(job.queueItemId))
    const dismiss = action('dismiss', () => actions.dismissItem(id))

    switch (job.status) {
      case 'pending':
        return { ...row, status: 'waiting', stage: t('activityQueued'), actions: [cancel] }
      case 'running':
        return { ...row, status: 'active', stage: describeRun(job), progress: job.progressPct, actions: [cancel] }
      case 'completed':
        return { ...row, status: 'success', stage: t('activityApplied'), actions: [dismiss] }
      // Any status not named above is shown as a failure, so a new status needs a case of its own
      // here.
      default:
        return { ...row, status: 'failed', subtitle: t('activityApplyFailed'), actions: [retry, dismiss] }
    }
  })
}

function describeRun({ progressPct, etaRemainingSeconds: seconds }: PostProcessingItem): string {
  const { t } = getT(activityWords)
  // Only the text is rounded: at 41.6 it says 42, while the bar gets 41.6.
  const percent = Math.round(progressPct)
  // Testing the type and not the truth of the value keeps an estimate of 0 seconds, which is told
  // as less than a second.
  if (typeof seconds !== 'number') return t('activityApplying', { percent })
  return t('activityApplyingEta', { percent, eta: formatEta(seconds) })
}
