import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import type { Seconds } from '@shared/time/durations'
import { push, request } from '../../operations'

/** Why a recording is not, or was not, transcribed again by the cloud. */
export type CloudImproveCode =
  | 'NO_USER'
  | 'NOT_FOUND'
  | 'BUSY'
  | 'NO_AUDIO'
  | 'NO_TRANSCRIPT'
  | 'PRIVATE'
  | 'NOT_AVAILABLE'
  | 'OFFLINE'
  | 'UPLOAD_FAILED'
  | 'CLOUD_FAILED'
  | 'TIMED_OUT'
  | 'CANCELLED'
  | 'NOTHING'

/** `planned` waits for the steps on this computer, `queued` for other runs. From `transcribing` on it can't be cancelled. */
export type CloudImprovePhase = 'planned' | 'queued' | 'transcribing' | 'applying'

export interface CloudImproveStatus {
  phase: CloudImprovePhase | null
  /** How long the run takes, once the service has said so. */
  minutes: number | null
  /** What the last run replaced can be brought back. */
  undo: { savedAt: number } | null
  lastFailure: { code: CloudImproveCode; error: string; at: number } | null
}

export interface CloudImproveQuote {
  durationSec: Seconds
  minutes: number
  /** The sound goes to the cloud first. */
  needsUpload: boolean
  inCloud: boolean
}

export interface CloudImproveEvent {
  clientStagingId: StagingId
  /** `queued` comes again with each phase. */
  state: 'planned' | 'queued' | 'done' | 'failed' | 'cancelled'
  phase?: CloudImprovePhase
  code?: CloudImproveCode
  error?: string
}

type Reply<Data = unknown> = IpcResult<Data, CloudImproveCode>

/** Has the cloud transcribe a recording that was made on this computer, in place of what was heard here. */
export const offlineCloudImprove = {
  quote: request<(stagingId: StagingId) => Reply<CloudImproveQuote>>('offline:cloud-improve:quote'),
  /** Null when the recording is not the person's. */
  status: request<(stagingId: StagingId) => CloudImproveStatus | null>('offline:cloud-improve:status'),
  request: request<(stagingId: StagingId) => Reply>('offline:cloud-improve:request'),
  cancel: request<(stagingId: StagingId) => Reply>('offline:cloud-improve:cancel'),
  undo: request<(stagingId: StagingId) => Reply>('offline:cloud-improve:undo'),
  onChanged: push.disposer<[event: CloudImproveEvent]>('offline:cloud-improve:changed'),
}
