/*
 * Declares the channels through which a page follows recordings on their way to the cloud.
 * `getQueueState` answers with the same `SyncQueueSnapshot` that `onQueueStateChange` pushes, so
 * one handler can serve both the first read and later changes. The snapshot can nest single
 * transfers and a bulk run, while `getJobOutcome` answers for one job by its id.
 */
import type { StagingId } from '@shared/ids'
import { push, request } from '../../operations'
import type { OfflineSyncRow } from './queue'

export interface CloudSyncTransfer {
  id: string
  clientStagingId: StagingId
  name: string | null
  status: 'running' | 'done' | 'failed' | 'stopped'
  phase: 'starting' | 'media' | 'finishing' | 'compressing' | 'waiting'
  sentBytes: number
  totalBytes: number
  /**
   * Separate from the byte counts and absent when there is nothing to report, so a missing value
   * is not 0 percent.
   */
  compressPercent?: number
  startedAt: number
  updatedAt: number
  failure: null | 'media' | 'video-compress' | 'video-cancelled' | 'video-prep' | 'other'
  serverTranscriptId: string | null
  serverMediaId: string | null
  leg?: 'video' | 'cloud-check' | 'video-prep'
  check?: { phase: string; code?: string }
  waitingFor?: 'summary'
  /**
   * Either `true` or absent, so test for its presence and don't compare it with `false`.
   */
  stoppable?: true
}

export interface BulkCloudSyncSnapshot {
  batchId: string
  total: number
  done: number
  failed: number
  skipped: number
  cancelled: number
  waiting: number
  paused: boolean
  running: { clientStagingId: StagingId; name: string | null } | null
  mediaPending: number
  updatedAt: number
}

export interface SyncQueueSnapshot {
  /** `syncing` only while something is being sent. Rows that wait their turn are `waiting`, online or not. */
  status: 'idle' | 'syncing' | 'waiting' | 'failed'
  online: boolean
  /** Recordings that are bound for the cloud and not there yet. */
  activeCount: number
  failedCount: number
  localOnlyFailedCount: number
  displayCount: number
  lastFailedAtMs: number | null
  transfers?: CloudSyncTransfer[]
  /**
   * Can be absent as well as null, so a check against null alone misses one of the two.
   */
  bulk?: BulkCloudSyncSnapshot | null
}

/**
 * Check `known` first: the other fields exist only when it is true.
 */
export type JobSyncOutcome =
  | { known: false }
  | {
      known: true
      state: OfflineSyncRow['state']
      errorText: string | null
      retryCount: number
      cloudSyncOptedOut: boolean
      isTrashed: boolean
    }

export const offlineSync = {
  getState: request<() => { online: boolean; pendingCount: number }>('offline:sync:get-state'),
  getJobOutcome: request<(jobId: string) => JobSyncOutcome>('offline:sync:job-outcome'),
  getQueueState: request<() => SyncQueueSnapshot>('offline:sync:queue-state'),
  onQueueStateChange: push.replace<[snapshot: SyncQueueSnapshot]>('offline:sync:queue-state-changed'),
  onKeepTextQuestion: push.disposer<[recording: { clientStagingId: StagingId }]>('offline:sync:keep-text-question'),
}
