import type { StagingId, UserId } from '@shared/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { IpcResult } from '@shared/results'
import { planned, push, request } from '../../operations'
import type { OfflineQueueSourcePanel } from './hub'

export interface OfflineSyncRow {
  id: string
  user_id: UserId
  state: 'enriching' | 'pending' | 'uploading' | 'synced' | 'failed'
  staging_json_path: string
  staging_audio_path: string | null
  duration_seconds: number | null
  language: string | null
  stt_model_id: string | null
  client_staging_id: StagingId
  server_transcript_id: string | null
  server_media_id: string | null
  retry_count: number
  error_text: string | null
  created_at: number
  updated_at: number
  cloud_sync_opted_out: 0 | 1
  sync_scope: SyncLevel
  surface: string | null
  source_filename: string | null
  translated_to: string | null
  trashed_at: number | null
  media_upload_pending: 0 | 1
  audio_media_id: string | null
}

export interface LocalRecordingRow extends OfflineSyncRow {
  title: string | null
  suggestedName: string | null
  oneLinerSummary: string | null
}

export interface StrandedStagingRow {
  client_staging_id: StagingId
  title: string
  started_at: number
  updated_at: number
}

export interface LocalActionItem {
  key: string
  action: string
  owner: string | null
  due: string | null
  done: boolean
}

export interface LocalRecordingDetail extends StagingTranscript {
  suggestedName: string | null
  actionItems: LocalActionItem[]
  createdAt: number
}

export interface QueueJobView {
  jobId: string
  userId: string
  status: 'queued' | 'running' | 'completed' | 'failed' | 'cancelled'
  sourcePanel: OfflineQueueSourcePanel
  displayName: string | null
  position: number | null
}

export const offlineQueue = {
  spellingSuggestions: planned.request('offline:queue:spelling-suggestions'),
  acceptSpellingSuggestions: planned.request('offline:queue:accept-spelling-suggestions'),
  dismissSpellingSuggestion: planned.request('offline:queue:dismiss-spelling-suggestion'),
  undoAutoSpellings: planned.request('offline:queue:undo-auto-spellings'),
  list: planned.request<() => QueueJobView[]>('offline:queue:list'),
  cancelAll: planned.request('offline:queue:cancel-all'),
  listAllForUser: request<() => IpcResult<{ rows: LocalRecordingRow[]; online: boolean }>>(
    'offline:queue:list-all-for-user',
  ),
  listStrandedStaging: request<() => IpcResult<{ rows: StrandedStagingRow[] }>>('offline:queue:list-stranded-staging'),
  searchLocal: planned.request('offline:queue:search-local'),
  readStagingJson: request<(clientStagingId: StagingId) => IpcResult<LocalRecordingDetail>>(
    'offline:queue:read-staging-json',
  ),
  getAudioPath: planned.request('offline:queue:get-audio-path'),
  renameLocalRow: planned.request('offline:queue:rename-local-row'),
  setSpeakerName: planned.request('offline:queue:set-speaker-name'),
  setSegmentSpeaker: planned.request('offline:queue:set-segment-speaker'),
  setLocalActionItem: planned.request('offline:queue:set-local-action-item'),
  getScreenshots: planned.request('offline:queue:get-screenshots'),
  attachMeetingVideo: planned.request('offline:queue:attach-meeting-video'),
  deleteLocalRow: request<
    (clientStagingId: StagingId) => IpcResult<{ clientStagingId: StagingId; filesDeleted: number }, 'SYNCING'>
  >('offline:queue:delete-local-row'),
  trashLocalRow: planned.request('offline:queue:trash-local-row'),
  restoreLocalRow: planned.request('offline:queue:restore-local-row'),
  deleteLocalRowForever: planned.request('offline:queue:delete-local-row-forever'),
  listTrashedLocal: planned.request('offline:queue:list-trashed-local'),
  stopCloudSync: planned.request<
    (clientStagingId: StagingId) => IpcResult<{ scopeFlipsCleared: number }, 'ALREADY_SENDING'>
  >('offline:queue:stop-cloud-sync'),
  cloudSyncSizes: planned.request('offline:queue:cloud-sync-sizes'),
  bulkSyncEnqueue: planned.request('offline:queue:bulk-sync-enqueue'),
  bulkSyncControl: planned.request<
    (action: 'pause' | 'resume' | 'cancel' | 'retry-failed' | 'clear') => IpcResult<{ changed: number }>
  >('offline:queue:bulk-sync-control'),
  videoLegControl: planned.request<
    (control: {
      clientStagingId: StagingId
      action: 'cancel' | 'retry' | 'upload-original' | 'cancel-prepare'
    }) => IpcResult<unknown, string>
  >('offline:queue:video-leg-control'),
  syncToCloudNow: planned.request<
    (
      clientStagingId: StagingId,
      name: string | null,
      level?: Exclude<SyncLevel, 'local'>,
    ) => IpcResult<
      { clientStagingId: StagingId; serverTranscriptId: string; serverMediaId: string | null; mediaPending: boolean },
      'FLUSH_TIMED_OUT' | 'STOPPED' | 'ALREADY_SYNCING' | 'ALREADY_SYNCED' | 'SYNC_FAILED'
    >
  >('offline:queue:sync-to-cloud-now'),
  syncAllLocal: planned.request('offline:queue:sync-all-local'),
  listLocalOnly: planned.request('offline:queue:list-local-only'),
  enqueue: planned.request('offline:queue:enqueue'),
  markDone: planned.request('offline:queue:mark-done'),
  markFailed: planned.request('offline:queue:mark-failed'),
  onDrainStarted: push.disposer('offline:queue:drain-started'),
  onDrainComplete: push.disposer('offline:queue:drain-complete'),
  onCountsChanged: push.disposer('offline:queue:counts-changed'),
}
