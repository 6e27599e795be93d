/** What the panels for files and links share: a file or link on its way through the queue of this computer. */
import type { QueueJobUpdateEvent } from '@bridge/namespaces/offline/hub'
import type { QueueJobView } from '@bridge/namespaces/offline/queue'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { explainError } from '@renderer/lib/errors'
import { getT } from '@renderer/lib/i18n'
import { describeJobFailure, describeJobRefusal, isFailureListed } from '@renderer/lib/local-mode/job-failure'
import { cancelTranscription } from '@renderer/lib/local-mode/transcriptions'
import type { TranscribeTab } from '@renderer/lib/navigation/hubs'
import { notify } from '@renderer/lib/notify'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { StagingId } from '@shared/ids'
import { create } from 'zustand'
import { importWords } from './words'

export interface Import {
  name: string
  /** `starting` lasts until the queue of this computer has taken it. `sending` is on its way to the cloud. */
  status: 'pending' | 'starting' | 'queued' | 'sending' | 'completed' | 'cancelled' | 'error'
  offlineJobId?: string
  /** It is from before this page was loaded, so only the queue of this computer has its file and options. */
  isEarlier?: boolean
  /** Where its file lies, when this page can't read that. */
  audioPath?: string
  /** The person keeps its recording on this computer, so another try must not take it to the cloud either. */
  isKeptHere?: boolean
  /** Its job failed, and that queue can give it another try. */
  canRetryJob?: boolean
  /** Of what has reached the cloud, where its transcription can still fail. */
  cloudMediaId?: string
  error?: string
  /** What a program or the service itself said about it. */
  errorDetail?: string
  /** Known once the transcript is stored, which is before its summary is written. */
  clientStagingId?: StagingId
}

export function isUnderWay(status: Import['status'] | undefined): boolean {
  return status === 'starting' || status === 'queued' || status === 'sending'
}

type Outcome = Pick<Import, 'status' | 'error' | 'clientStagingId' | 'canRetryJob'>

/**
 * By the id of a job here, or of a media in the cloud. They stand apart from the rows: a job can end before the reply
 * that names it arrives, or on another page.
 */
export const useJobOutcomes = create<Record<string, Outcome | undefined>>(() => ({}))

let stopFollowing: (() => void) | null = null
const openedPanels = new Set<TranscribeTab>()

onSignOutCleanup(() => {
  stopFollowing?.()
  stopFollowing = null
  openedPanels.clear()
  useJobOutcomes.setState({}, true)
})

export function withOutcome<Row extends Import>(row: Row, outcomes: Record<string, Outcome | undefined>): Row {
  const outcome = outcomes[row.offlineJobId ?? row.cloudMediaId ?? '']
  // Any other starts anew, with the options that are now on the screen.
  return outcome ? { ...row, ...outcome, canRetryJob: row.isEarlier && outcome.canRetryJob } : row
}

/**
 * Follows the ends of jobs from now on. The first call for a panel returns the jobs from before this page was loaded:
 * those under way, and the failures that are still listed.
 */
export async function followPanelJobs(panel: TranscribeTab): Promise<Import[]> {
  stopFollowing ??= desktop.offline.hub.onJobUpdate((event) => {
    const outcome = outcomeOf(event, useJobOutcomes.getState()[event.jobId])
    if (outcome) useJobOutcomes.setState({ [event.jobId]: outcome })
  })
  if (openedPanels.has(panel)) return []
  openedPanels.add(panel)
  const jobs = await desktop.offline.queue.list().catch(logFailure('[Transcribe] the queue could not be read:'))
  return (jobs ?? []).filter((job) => job.sourcePanel === panel).flatMap(toImport)
}

export async function cancelJob(jobId: string): Promise<void> {
  const { t } = getT(importWords)
  const body = await cancelTranscription(jobId).then(
    ({ ok }) => !ok && t('uploadCancelFailedDescription'),
    (error: unknown) => {
      console.warn('[Transcribe] the job was not cancelled:', error)
      return t('uploadCancelErrorDescription')
    },
  )
  if (body) notify('error', t('uploadCancelFailedTitle'), { body })
}

/** Of these rows alone: other files, links and recovered meetings wait in the same queue. What is transcribed goes on. */
export async function cancelWaitingJobs(rows: readonly Import[]): Promise<void> {
  const { t } = getT(importWords)
  try {
    const jobs = await desktop.offline.queue.list()
    const isWaiting = ({ jobId, status }: QueueJobView) =>
      status === 'queued' && rows.some(({ offlineJobId }) => offlineJobId === jobId)
    // From the end, where no other job moves up: each that does is an event for every page.
    const waiting = jobs.filter(isWaiting).reverse()
    await Promise.all(waiting.map(({ jobId }) => cancelTranscription(jobId)))
  } catch (error) {
    console.warn('[Transcribe] the waiting jobs were not cancelled:', error)
    notify('error', t('uploadCancelFailedTitle'), { body: t('uploadCancelErrorDescription') })
  }
}

/** Returns what changes in the row of a job that can be retried. */
export async function retryJob(jobId: string): Promise<Partial<Import>> {
  // The reason takes the place of how the job ended.
  const refuse = (error: string) => {
    useJobOutcomes.setState({ [jobId]: { status: 'error', error, canRetryJob: true } })
    return {}
  }
  try {
    const reply = await desktop.offline.hub.retryFailedJob(jobId)
    if (!reply.ok) return refuse(describeJobRefusal(reply))
    return { status: 'queued', offlineJobId: reply.jobId, canRetryJob: false, error: undefined }
  } catch (error) {
    return refuse(explainError(error))
  }
}

/** For a row that is removed or started anew. Unless its job failed, nothing happens. */
export function forgetFailedJob({ offlineJobId }: Import): void {
  if (!offlineJobId) return
  void desktop.offline.hub.removeFailedJob(offlineJobId).catch(logFailure('[Transcribe] a failed job stays listed:'))
}

function outcomeOf(event: QueueJobUpdateEvent, before?: Outcome): Outcome | null {
  if (event.type === 'progress' && event.clientStagingId && !before) {
    return { status: 'queued', clientStagingId: event.clientStagingId }
  }
  // Only the summary was stopped. The transcript is stored.
  if (event.type === 'cancelled' && before?.clientStagingId) return { ...before, status: 'completed' }
  if (event.type === 'completed') return { status: 'completed', clientStagingId: event.clientStagingId }
  if (event.type === 'failed') {
    return { status: 'error', error: describeJobFailure(event.errorMessage), canRetryJob: event.canRetry }
  }
  return event.type === 'cancelled' ? { status: 'cancelled' } : null
}

function toImport(job: QueueJobView): Import[] {
  const names = {
    name: job.displayName ?? getT(importWords).t('importUnnamed'),
    offlineJobId: job.jobId,
    audioPath: job.audioPath,
    isEarlier: true,
  }
  if (job.status === 'queued' || job.status === 'running') return [{ ...names, status: 'queued' }]
  if (!isFailureListed(job)) return []
  return [{ ...names, status: 'error', error: describeJobFailure(job.errorMessage), canRetryJob: job.canRetry }]
}
