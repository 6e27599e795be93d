/*
 * Shows one job of the queue at a time, with a cross that cancels it while it waits or runs and
 * hides it once it has ended. The jobs in the store, less those dismissed here, go through
 * pickJobToShow, and the status of the chosen one decides the look and the actions. Dismissing
 * touches only the state of this component: the store keeps the job, and a new mount shows it
 * again.
 */
import { IconButton } from '@renderer/components/ui/IconButton'
import { findPostProcessingTarget } from '@renderer/lib/activity/post-processing-target'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { type PostProcessingItem, usePostProcessingStore } from '@renderer/lib/post-processing/store'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { X } from 'lucide-react'
import { useState } from 'react'
import { SidebarPill } from '../SidebarPill'
import { statusWords } from '../words'

/** One line for the whole post-processing queue: the job that matters most, and how many others there are. */
export function PostProcessingPill() {
  const { t } = useT(statusWords)
  const goTo = useGoTo()
  const [dismissedIds, setDismissedIds] = useState<readonly string[]>([])
  const jobs = usePostProcessingStore((queue) => queue.items).filter((job) => !dismissedIds.includes(job.queueItemId))
  const job = pickJobToShow(jobs)
  if (!job) return null

  const dismiss = () => setDismissedIds((ids) => [...ids, job.queueItemId])
  const open = async (isFinished: boolean) => goTo(await findPostProcessingTarget(job, isFinished))
  const others = jobs.length - 1
  const cancelButton = <Cross label={t('postProcessingPillCancel')} onClick={() => cancel(job)} />
  const finished = { others, actions: <Cross label={t('statusDismiss')} onClick={dismiss} /> }

  switch (job.status) {
    case 'pending':
      return <SidebarPill tone="quiet" text={t('postProcessingPillQueued')} others={others} actions={cancelButton} />
    case 'running': {
      const text = t('postProcessingPillRunning', { percent: Math.round(job.progressPct) })
      // The cross goes at 100, though the job still counts as running. The comparison uses the
      // unrounded value: at 99.6 the text says 100% and the cross is still there.
      return <SidebarPill tone="busy" text={text} others={others} actions={job.progressPct < 100 && cancelButton} />
    }
    case 'completed':
      return <SidebarPill tone="ok" text={t('postProcessingPillDone')} onClick={() => open(true)} {...finished} />
    default: {
      // Nothing is started again here: the failed job leaves the line, and the user is taken to
      // the target for a job that is not finished.
      const retry = () => {
        dismiss()
        return open(false)
      }
      return <SidebarPill tone="bad" text={t('postProcessingPillFailed')} onClick={retry} {...finished} />
    }
  }
}

function Cross(props: { label: string; onClick(): void }) {
  return (
    <IconButton size="sm" {...props}>
      <X className="size-3.5" />
    </IconButton>
  )
}

/**
 * With nothing running or pending, the job that ended last wins, as the sort is ascending and the
 * last element is taken. A missing completedAt counts as 0 and so as the oldest. An empty list
 * gives undefined, which hides the pill.
 */
function pickJobToShow(jobs: PostProcessingItem[]): PostProcessingItem | undefined {
  return (
    jobs.find(({ status }) => status === 'running') ??
    jobs.find(({ status }) => status === 'pending') ??
    jobs.toSorted((a, b) => (a.completedAt ?? 0) - (b.completedAt ?? 0)).at(-1)
  )
}

function cancel({ queueItemId }: PostProcessingItem): void {
  // Nobody waits for the answer. A failure is only logged, and the pill changes when the store
  // does.
  desktop.postProcessing
    .cancel({ queueItemId, userId: getCurrentUserId() ?? '' })
    .catch((error) => console.warn('[PostProcessingPill] cancel failed:', error))
}
