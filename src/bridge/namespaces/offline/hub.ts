import type { StagingId } from '@shared/ids'
import { planned, push } from '../../operations'

export type OfflineQueueSourcePanel =
  'upload' | 'social' | 'cloud' | 'screen-recording' | 'offline-tab-test' | 'offline-tab-file' | 'offline-tab-record'

export interface GenerationProgress {
  thoughtTokens: number
  responseTokens: number
  thoughtBudget: number
  elapsedMs: number
}

export type QueueJobUpdateEvent = {
  jobId: string
  userId: string
  sourcePanel: OfflineQueueSourcePanel
  displayName: string | null
} & (
  | { type: 'enqueued' | 'position-changed'; position: number }
  | { type: 'started' | 'cancelled' }
  | { type: 'progress'; percent: number; stage: string; enrich?: GenerationProgress }
  | { type: 'completed'; resultText?: string; elapsedMs?: number; truncatedAtSeconds?: number }
  | { type: 'failed'; errorMessage: string }
)

export const offlineHub = {
  rerunAutoEnrich:
    planned.request<(clientStagingId: StagingId) => { ok: true } | { ok: false; error: string }>(
      'offline:auto-enrich:rerun',
    ),
  skipSummary: planned.request('offline:auto-enrich:skip-summary'),
  writeSummaryWithCloud: planned.request('offline:auto-enrich:cloud-summary'),
  onAutoEnhanceStart:
    push.disposer<[run: { clientStagingId: StagingId; modelId: string }]>('offline:auto-enhance:start'),
  onAutoEnhanceComplete: push.disposer<[run: { clientStagingId: StagingId; ok: boolean; error?: string }]>(
    'offline:auto-enhance:complete',
  ),
  transcribeFile: planned.request('offline:hub:transcribe-file'),
  transcribeSocialUrl: planned.request('offline:hub:transcribe-social-url'),
  transcribeCloudSpool: planned.request('offline:hub:transcribe-cloud-spool'),
  cloudSpoolBegin: planned.request('offline:hub:cloud-spool-begin'),
  cloudSpoolAppend: planned.request('offline:hub:cloud-spool-append'),
  cloudSpoolAbort: planned.request('offline:hub:cloud-spool-abort'),
  transcribeOfflineTabPickFile: planned.request('offline:hub:transcribe-offline-tab-pick-file'),
  transcribeOfflineTabRecord: planned.request('offline:hub:transcribe-offline-tab-record'),
  transcribeOfflineTabTest: planned.request('offline:hub:transcribe-offline-tab-test'),
  getSampleAudio: planned.request('offline:hub:get-sample-audio'),
  getSampleCloudReference: planned.request('offline:hub:sample-cloud-reference'),
  cancelQueuedJob: planned.request<(jobId: string) => { ok: boolean }>('offline:queue:cancel'),
  savedJobForRecording: planned.request('offline:hub:saved-job-for-recording'),
  onJobUpdate: push.disposer<[event: QueueJobUpdateEvent]>('offline:queue:job-update'),
}
