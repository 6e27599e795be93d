import type { StagingId } from '@shared/ids'
import type { IpcFailure, IpcResult } from '@shared/results'
import type * as z from 'zod'
import { push, request } from '../../operations'
import type { rerunOptions } from '../../schemas/summary'
import type * as schemas from '../../schemas/transcription-jobs'

export type OfflineQueueSourcePanel =
  'upload' | 'social' | 'cloud' | 'screen-recording' | 'offline-tab-test' | 'offline-tab-file' | 'offline-tab-record'

export interface GenerationProgress {
  thoughtTokens: number
  responseTokens: number
  thoughtBudget: number
  elapsedMs: number
}

export type QueueJobStatus = 'queued' | 'running' | 'completed' | 'failed' | 'cancelled'

export interface QueueJobResult {
  /** The recording that a job of the hub made. */
  clientStagingId?: StagingId
  /** The collections that the recording could not be filed in. */
  failedCollectionIds?: string[]
  /** The words that a test heard. */
  resultText?: string
  elapsedMs?: number
  /** A test transcribed only this much of its file. */
  truncatedAtSeconds?: number
}

export type QueueJobUpdate =
  | { type: 'enqueued' | 'position-changed'; position: number }
  | { type: 'started' | 'cancelled' }
  /** `clientStagingId` is there once the transcript is stored, while the language model still works on it. */
  | { type: 'progress'; percent: number; stage: string; enrich?: GenerationProgress; clientStagingId?: StagingId }
  | ({ type: 'completed' } & QueueJobResult)
  /** `canRetry` is that of `QueueJobView`. */
  | { type: 'failed'; errorMessage: string; canRetry?: boolean }

export type QueueJobUpdateEvent = QueueJobUpdate & {
  jobId: string
  userId: string
  sourcePanel: OfflineQueueSourcePanel
  displayName: string | null
}

export type HubTranscribeRequest = z.infer<typeof schemas.fileRequest>

export interface PriorCompletedJob {
  jobId: string
  enqueuedAt: number
  completedAt: number | null
  displayName: string | null
}

/** A `position` is the number of jobs ahead: 0 runs now. */
export type EnqueueReply = { ok: true; jobId: string; position: number } | IpcFailure<string>

/** The `error` of a refusal is a sentence to show. `prior` comes with the code `ALREADY_TRANSCRIBED`. */
export type HubTranscribeReply =
  { ok: true; queued: true; jobId: string; position: number } | (IpcFailure<string> & { prior?: PriorCompletedJob })

export interface SavedJobMatch {
  jobId: string
  status: QueueJobStatus
  path: string
}

/** What the cloud made of the sample clip, measured once in advance. */
export interface SampleReference {
  text: string
  lengthSeconds: number
  tookSeconds: number
  measuredAt: string
}

/** The requests of `offline.hub` that queue a transcription. */
export const hubRequests = {
  transcribeFile: request<(file: HubTranscribeRequest) => HubTranscribeReply>('offline:hub:transcribe-file'),
  /** Replies when the link is downloaded and queued. */
  transcribeSocialUrl: request<(link: z.infer<typeof schemas.linkRequest>) => HubTranscribeReply>(
    'offline:hub:transcribe-social-url',
  ),
  transcribeCloudSpool: request<(spool: z.infer<typeof schemas.spoolRequest>) => HubTranscribeReply>(
    'offline:hub:transcribe-cloud-spool',
  ),
  /** Shows the file picker. Closing it gives the code `CANCELLED`. */
  transcribeOfflineTabPickFile: request<(test: z.infer<typeof schemas.fileTest>) => EnqueueReply>(
    'offline:hub:transcribe-offline-tab-pick-file',
  ),
  transcribeOfflineTabRecord: request<(test: z.infer<typeof schemas.recordingTest>) => EnqueueReply>(
    'offline:hub:transcribe-offline-tab-record',
  ),
  transcribeOfflineTabTest: request<(test: z.infer<typeof schemas.sampleTest>) => EnqueueReply>(
    'offline:hub:transcribe-offline-tab-test',
  ),
}

/** Lands a download on disk in parts, for `transcribeCloudSpool`. */
export const hubSpool = {
  cloudSpoolBegin: request<(extensionHint?: string) => { spoolId: string }>('offline:hub:cloud-spool-begin'),
  cloudSpoolAppend: request<(spoolId: string, part: Uint8Array) => { size: number }>('offline:hub:cloud-spool-append'),
  cloudSpoolAbort: request<(spoolId: string) => void>('offline:hub:cloud-spool-abort'),
}

export const hubSample = {
  getSampleAudio:
    request<() => { audio?: { bytes: Uint8Array; mime: 'audio/wav' | 'audio/mpeg' } }>('offline:hub:get-sample-audio'),
  getSampleCloudReference: request<() => { reference: SampleReference | null }>('offline:hub:sample-cloud-reference'),
}

export const hubJobs = {
  cancelQueuedJob: request<(jobId: string) => { ok: boolean }>('offline:queue:cancel'),
  /** Queues the file again, with the options that it had. The new job takes the place of the failed one. */
  retryFailedJob: request<(jobId: string) => EnqueueReply>('offline:queue:retry-failed-job'),
  /** Takes a failed job off the list, and deletes the copy that was kept for another try. */
  removeFailedJob: request<(jobId: string) => { ok: boolean }>('offline:queue:remove-failed-job'),
  savedJobForRecording: request<(path: string) => SavedJobMatch | null>('offline:hub:saved-job-for-recording'),
  onJobUpdate: push.disposer<[event: QueueJobUpdateEvent]>('offline:queue:job-update'),
}

/** The automatic summary. Several areas serve `offlineHub`, so it is declared in groups. */
export const hubSummary = {
  /** Replies once the run has started. */
  rerunAutoEnrich:
    request<(id: StagingId, options?: z.infer<typeof rerunOptions>) => IpcResult>('offline:auto-enrich:rerun'),
  skipSummary: request<(id: StagingId) => IpcResult>('offline:auto-enrich:skip-summary'),
  onAutoEnhanceStart:
    push.disposer<[run: { clientStagingId: StagingId; modelId: string }]>('offline:auto-enhance:start'),
  onAutoEnhanceComplete: push.disposer<[run: { clientStagingId: StagingId; ok: boolean; error?: string }]>(
    'offline:auto-enhance:complete',
  ),
}

/** `error` is the outcome, such as `skipped_private`. `message` is what the service said, and can be shown. */
export type CloudSummaryReply = { ok: true; outcome: 'persisted' } | (IpcFailure<string> & { message?: string })

export const hubCloudSummary = {
  /** Replies when the summary is stored. Call `ensureAIConsent` first: without consent the code is `NOT_ALLOWED`. */
  writeSummaryWithCloud: request<(id: StagingId) => CloudSummaryReply>('offline:auto-enrich:cloud-summary'),
}

export const offlineHub = {
  ...hubSummary,
  ...hubCloudSummary,
  ...hubRequests,
  ...hubSpool,
  ...hubSample,
  ...hubJobs,
}
