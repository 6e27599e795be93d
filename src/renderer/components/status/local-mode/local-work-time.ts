/** What can honestly be said about how far a job on this computer is. */
import type { LocalWorkJob } from '@bridge/namespaces/offline/local-work'
import { MINUTE, SECOND } from '@shared/time/durations'

const LOCAL_WORK_ALMOST_PERCENT = 95

/** For this long after its estimate a job is "almost done". After that the estimate was wrong, and nothing is said. */
const GRACE_MS = 30 * SECOND

const LEAST_GUESSED_PERCENT = 2
const MOST_GUESSED_PERCENT = 95

type TimedJob = Pick<LocalWorkJob, 'state' | 'startedAt' | 'estimateMs' | 'percent'>

type LocalWorkEstimate = { kind: 'almost' } | { kind: 'minutes'; minutes: number }

export function localWorkEstimate(job: TimedJob, now: number): LocalWorkEstimate | null {
  if (job.state !== 'running') return null
  if (job.percent !== null && job.percent >= LOCAL_WORK_ALMOST_PERCENT) return { kind: 'almost' }
  if (job.startedAt === null || job.estimateMs === null) return null
  const leftMs = job.startedAt + job.estimateMs - now
  if (leftMs > 0) return { kind: 'minutes', minutes: Math.ceil(leftMs / MINUTE) }
  return job.percent === null && -leftMs <= GRACE_MS ? { kind: 'almost' } : null
}

/** A whole percent, or null for no bar. What the job reports always wins over the estimate. */
export function localWorkProgress(job: TimedJob, now: number): number | null {
  if (job.state !== 'running') return null
  if (job.percent !== null) return Math.round(job.percent)
  if (job.startedAt === null || job.estimateMs === null || job.estimateMs <= 0) return null
  const spentMs = now - job.startedAt
  if (spentMs > job.estimateMs + GRACE_MS) return null
  const percent = Math.round((spentMs / job.estimateMs) * 100)
  return Math.min(Math.max(percent, LEAST_GUESSED_PERCENT), MOST_GUESSED_PERCENT)
}
