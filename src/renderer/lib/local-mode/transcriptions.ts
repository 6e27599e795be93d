import type { GenerationProgress, OfflineQueueSourcePanel, QueueJobUpdateEvent } from '@bridge/namespaces/offline/hub'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import type { ProgressSample } from '@renderer/lib/progress/estimate'
import { appendTokenSample, type TokenSample } from '@renderer/lib/progress/token-rate'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { Unsubscribe } from '@shared/events'
import { create } from 'zustand'

const MAX_PROGRESS_SAMPLES = 240

export interface TranscriptionJob {
  jobId: string
  status: 'queued' | 'running' | 'cancelling'
  sourcePanel: OfflineQueueSourcePanel
  displayName: string | null
  /** How many jobs are ahead of it. */
  position: number | null
  percent: number | null
  stage: string | null
  enrich?: GenerationProgress
  samples: readonly ProgressSample[]
  tokenSamples: readonly TokenSample[]
  updatedAt: number
}

type JobNames = Pick<TranscriptionJob, 'jobId' | 'sourcePanel' | 'displayName'>
type Beat = Extract<QueueJobUpdateEvent, { type: 'progress' }>

/** This page's mirror of the transcriptions that wait or run on this computer, by job id. */
export const useQueueStatusStore = create<{ jobs: Record<string, TranscriptionJob> }>(() => ({ jobs: {} }))

onSignOutCleanup(() => useQueueStatusStore.setState({ jobs: {} }))

export function followTranscriptions(): Unsubscribe {
  return desktop.offline.hub.onJobUpdate((event) => {
    if (event.userId !== getCurrentUserId()) return
    const known = jobOf(event.jobId)
    const job = advance({ ...(known ?? newJob(event)), updatedAt: Date.now() }, event)
    // Beats that were on their way do not take back a cancel.
    putJob(event.jobId, job && known?.status === 'cancelling' ? { ...job, status: 'cancelling' } : job)
  })
}

/** Catches up with what was queued before this page listened. Never rejects. */
export async function loadTranscriptions(): Promise<void> {
  try {
    for (const { userId, status, position, ...names } of await desktop.offline.queue.list()) {
      const isActive = status === 'queued' || status === 'running'
      if (!isActive || userId !== getCurrentUserId() || jobOf(names.jobId)) continue
      putJob(names.jobId, { ...newJob(names), status, position })
    }
  } catch (error) {
    if (!isUnserved(error)) console.warn('[Transcriptions] the queue could not be read:', error)
  }
}

/** The job shows as cancelling until the main process ends it, and as before when that is refused. */
export async function cancelTranscription(jobId: string): Promise<{ ok: boolean }> {
  const before = jobOf(jobId)?.status ?? 'running'
  let reply = { ok: false }
  setStatus(jobId, 'cancelling')
  try {
    reply = await desktop.offline.hub.cancelQueuedJob(jobId)
    return reply
  } finally {
    if (!reply.ok) setStatus(jobId, before)
  }
}

function newJob({ jobId, sourcePanel, displayName }: JobNames): TranscriptionJob {
  const unknown = { position: null, percent: null, stage: null, samples: [], tokenSamples: [] }
  return { jobId, sourcePanel, displayName, status: 'queued', updatedAt: Date.now(), ...unknown }
}

/** Null when the event ends the job. */
function advance(job: TranscriptionJob, event: QueueJobUpdateEvent): TranscriptionJob | null {
  switch (event.type) {
    case 'enqueued':
    case 'position-changed':
      return { ...job, position: event.position }
    case 'started':
      return { ...job, status: 'running', position: null }
    case 'progress':
      return afterBeat(job, event)
    default:
      return null
  }
}

function afterBeat(job: TranscriptionJob, { percent, stage, enrich }: Beat): TranscriptionJob {
  const at = job.updatedAt
  const tokens = enrich ? enrich.thoughtTokens + enrich.responseTokens : null
  const samples = [...job.samples, { at, percent }]
  return {
    ...job,
    status: 'running',
    position: null,
    percent,
    stage,
    enrich,
    // The first sample stays: the elapsed time counts from it.
    samples: samples.length > MAX_PROGRESS_SAMPLES ? samples.toSpliced(1, 1) : samples,
    tokenSamples: tokens === null ? job.tokenSamples : appendTokenSample(job.tokenSamples, { at, tokens }),
  }
}

function jobOf(jobId: string): TranscriptionJob | undefined {
  return useQueueStatusStore.getState().jobs[jobId]
}

function setStatus(jobId: string, status: TranscriptionJob['status']): void {
  const job = jobOf(jobId)
  if (job) putJob(jobId, { ...job, status })
}

function putJob(jobId: string, job: TranscriptionJob | null): void {
  const jobs = { ...useQueueStatusStore.getState().jobs }
  if (job) jobs[jobId] = job
  else delete jobs[jobId]
  useQueueStatusStore.setState({ jobs })
}
