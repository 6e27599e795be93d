import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import { type TranscriptionJob, useQueueStatusStore } from '@renderer/lib/local-mode/transcriptions'
import { openTranscribePanel, TRANSCRIBE_TABS, type TranscribeTab } from '@renderer/lib/navigation/hubs'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { SidebarPill } from '../SidebarPill'
import { statusWords } from '../words'

type HubJob = TranscriptionJob & { sourcePanel: TranscribeTab }

/** The freshest of the transcriptions that were started in the transcribe hub, and the way back to its tab. */
export function QueueStatusStrip() {
  const { t } = useT(statusWords)
  const goTo = useGoTo()
  const jobs = Object.values(useQueueStatusStore((queue) => queue.jobs)).filter(isHubJob)
  const job = jobs.toSorted((a, b) => a.updatedAt - b.updatedAt).at(-1)
  if (!job) return null

  const name = job.displayName || t('queueStripUnnamed')
  const queued = job.position === null ? t('queueStripQueued') : t('queueStripQueuedAhead', { count: job.position })
  // Nobody knows how long the summary will be, and a full bar would say that all is done.
  const percent = job.stage === 'enriching' ? null : job.percent
  return (
    <SidebarPill
      tone={job.status === 'queued' ? 'quiet' : 'busy'}
      text={name}
      others={jobs.length - 1}
      below={job.status === 'queued' ? queued : <ProgressBar value={percent} label={name} className="my-1.5" />}
      onClick={() => openTranscribePanel(job.sourcePanel, goTo)}
    />
  )
}

function isHubJob(job: TranscriptionJob): job is HubJob {
  return TRANSCRIBE_TABS.some((tab) => tab === job.sourcePanel)
}
