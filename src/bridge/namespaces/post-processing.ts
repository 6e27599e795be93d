import type { IpcFailure, IpcResult } from '@shared/results'
import type * as z from 'zod'
import { push, request } from '../operations'
import type * as schemas from '../schemas/post-processing'
import type { ToggleSuccess } from './transcript'

export type PostProcessingStatus = 'pending' | 'running' | 'completed' | 'failed' | 'cancelled'

export interface PostProcessingStatusEvent {
  queueItemId: string
  transcriptId: string
  status: PostProcessingStatus
  progressPct: number
  errorMessage: string | null
  targetLanguage: string | null
  displayName: string | null
  /** While the job runs, when it can be told. */
  etaRemainingSeconds?: number
  /** Of a completed job. */
  result?: ToggleSuccess
}

export interface PostProcessingJobView {
  queueItemId: string
  transcriptId: string
  userId: string
  toggles: string[]
  targetLanguage: string | null
  displayName: string | null
  /** Empty once the job has completed. */
  sourceText: string
  status: PostProcessingStatus
  progressPct: number
  errorMessage: string | null
  retryCount: number
  createdAt: number
  updatedAt: number
  startedAt: number | null
  completedAt: number | null
}

type NewPostProcessingJob = z.infer<typeof schemas.newJob>

export type BulkJobsRequest = z.infer<typeof schemas.bulkEstimate>

export interface BulkJobsRefusal {
  error: string
  code: 'DB_NOT_AVAILABLE' | 'BAD_INPUT' | 'NO_USER'
}

type OwnJob = z.infer<typeof schemas.ownJob>

/** Changes to transcripts by the language model on this computer, one job at a time. Jobs survive a restart. */
export const postProcessing = {
  enqueue: request<(job: NewPostProcessingJob) => { queueItemId: string } | BulkJobsRefusal>('post-processing:enqueue'),
  /** One job for each transcript, in their order. */
  enqueueBulk:
    request<(jobs: z.infer<typeof schemas.bulkJobs>) => { jobIds: string[] } | BulkJobsRefusal>(
      'post-processing:enqueue-bulk',
    ),
  estimateBulk: request<(jobs: BulkJobsRequest) => { etaSeconds: number } | BulkJobsRefusal>(
    'post-processing:estimate-bulk',
  ),
  /** The open jobs and those that ended lately, in the order in which they were queued. */
  getQueue: request<(of: { userId: string }) => PostProcessingJobView[]>('post-processing:get-queue'),
  getJob:
    request<(of: { queueItemId: string }) => IpcResult<{ job: PostProcessingJobView | null }>>(
      'post-processing:get-job',
    ),
  cancel: request<(job: OwnJob) => IpcResult>('post-processing:cancel'),
  /** For a failed job. */
  retry:
    request<
      (
        job: OwnJob,
      ) => { ok: true } | IpcFailure<'NOT_FOUND' | 'FORBIDDEN' | 'NOT_FAILED' | 'NO_USER' | 'DB_NOT_AVAILABLE'>
    >('post-processing:retry'),
  /** Only while the job's owner is signed in. */
  onStatus: push.disposer<[event: PostProcessingStatusEvent]>('post-processing:status'),
  onNotificationClicked: push.disposer<
    [job: Pick<PostProcessingStatusEvent, 'queueItemId' | 'transcriptId' | 'targetLanguage'>]
  >('post-processing:notification-clicked'),
}
