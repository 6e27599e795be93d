import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { getT, type MessageKey, useT } from '@renderer/lib/i18n'
import { type TranscriptionJob, useQueueStatusStore } from '@renderer/lib/local-mode/transcriptions'
import { estimateTranscriptionEta } from '@renderer/lib/progress/estimate'
import { formatTimeRemaining, joinLine } from '@renderer/lib/progress/progress-line'
import { useNow } from '@renderer/lib/use-now'
import { SECOND } from '@shared/time/durations'
import { importWords } from './words'

/** Without a percent the bar moves to and fro. */
export function ImportProgress({ label, percent }: { label: string; percent?: number }) {
  return (
    <>
      <p className="tabular-nums">{label}</p>
      <ProgressBar value={percent} label={label} className="mt-1.5 mb-1" />
    </>
  )
}

export function JobProgress({ jobId }: { jobId: string }) {
  const { t } = useT(importWords)
  const job = useQueueStatusStore((queue) => queue.jobs[jobId])
  if (job?.status === 'running') return <RunningJob job={job} />
  if (job?.status === 'cancelling') return <ImportProgress label={t('importCancelling')} />
  return <p>{t('importQueued', { count: job?.position ?? 0 })}</p>
}

function RunningJob({ job }: { job: TranscriptionJob }) {
  const now = useNow(SECOND)
  const stage = job.stage ?? 'loading_models'
  const percent = job.percent ?? 0
  const label = offlineStageLabel(stage, percent)
  if (!hasPercent(stage)) return <ImportProgress label={label} />
  const eta = estimateTranscriptionEta(job.samples, now)
  const remainder = eta.kind === 'estimate' && formatTimeRemaining(eta.remainingMs)
  return <ImportProgress label={joinLine(label, remainder)} percent={percent} />
}

const STAGES_WITH_PERCENT: Record<string, MessageKey<typeof importWords>> = {
  converting: 'libStageConverting',
  diarizing: 'libStageDetectingSpeakers',
  aligning: 'libStageAligning',
}

const STAGES_WITHOUT_PERCENT: Record<string, MessageKey<typeof importWords>> = {
  loading_models: 'libStageLoadingModels',
  finalizing: 'libStageFinalizing',
  enriching: 'libStageWritingSummary',
}

function offlineStageLabel(stage: string, percent: number): string {
  const key = STAGES_WITHOUT_PERCENT[stage] ?? STAGES_WITH_PERCENT[stage] ?? 'libStageTranscribingOffline'
  return getT(importWords).t(key, { percent: Math.round(percent) })
}

function hasPercent(stage: string): boolean {
  return !(stage in STAGES_WITHOUT_PERCENT)
}
