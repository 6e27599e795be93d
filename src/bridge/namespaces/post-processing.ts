import type { IpcResult } from '@shared/results'
import { planned, push } from '../operations'

export type PostProcessingStatus = 'pending' | 'running' | 'completed' | 'failed' | 'cancelled'

export interface PostProcessingStatusEvent {
  queueItemId: string
  transcriptId: string
  status: PostProcessingStatus
  progressPct: number
  errorMessage: string | null
  targetLanguage: string | null
  displayName: string | null
  etaRemainingSeconds?: number
}

export interface PostProcessingJobView extends PostProcessingStatusEvent {
  completedAt: number | null
}

export interface BulkJobsRequest {
  transcriptIds: string[]
  togglesJson: string
  targetLanguage: string | null
}

export interface BulkJobsRefusal {
  error: string
  code: 'DB_NOT_AVAILABLE' | 'BAD_INPUT'
}

export const postProcessing = {
  enqueue: planned.request('post-processing:enqueue'),
  enqueueBulk:
    planned.request<
      (jobs: BulkJobsRequest & { userId: string; displayName: string | null }) => { jobIds: string[] } | BulkJobsRefusal
    >('post-processing:enqueue-bulk'),
  estimateBulk: planned.request<(jobs: BulkJobsRequest) => { etaSeconds: number } | BulkJobsRefusal>(
    'post-processing:estimate-bulk',
  ),
  getQueue: planned.request<(of: { userId: string }) => PostProcessingJobView[]>('post-processing:get-queue'),
  getJob: planned.request('post-processing:get-job'),
  cancel: planned.request<(job: { queueItemId: string; userId: string }) => IpcResult>('post-processing:cancel'),
  retry:
    planned.request<(job: { queueItemId: string; userId: string }) => { ok: true } | { ok: false; code: string }>(
      'post-processing:retry',
    ),
  onStatus: push.disposer<[event: PostProcessingStatusEvent]>('post-processing:status'),
  onNotificationClicked: push.disposer<
    [job: Pick<PostProcessingStatusEvent, 'queueItemId' | 'transcriptId' | 'targetLanguage'>]
  >('post-processing:notification-clicked'),
}
