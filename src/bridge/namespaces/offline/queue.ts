import { TRASH_RETENTION_DAYS } from '@shared/cloud/sessions'
import type { TypedField } from '@shared/cloud/transcripts'
import type { StagingId, UserId } from '@shared/ids'
import type { SyncLevel } from '@shared/recordings/levels'
import type { Chapter, StagingTranscript } from '@shared/recordings/transcript'
import type { IpcResult } from '@shared/results'
import type { Seconds } from '@shared/time/durations'
import type * as z from 'zod'
import { adapted, push, request } from '../../operations'
import type * as schemas from '../../schemas/local-recordings'
import { bulkSync, cloudRequests } from './cloud-requests'
import type { OfflineQueueSourcePanel, QueueJobStatus } from './hub'
import { localSearch } from './local-search'
import { outboundQueue } from './outbound'
import { spelling } from './spelling'
import { videoLeg } from './video-leg'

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
  /** Of those who speak. */
  speakerNames: string[]
  attendeeNames: string[]
  suggestedName: string | null
  oneLinerSummary: string | null
}

export interface StrandedStagingRow {
  client_staging_id: StagingId
  title: string
  started_at: number
  updated_at: number
}

/** A recording whose text is in the account, and whose files are still here. */
export interface ArrivedRecording {
  transcriptId: string
  clientStagingId: StagingId
  /** Something of it still follows its text, such as its sound or its video. */
  hasMoreToSend?: boolean
  /** Its video was cancelled or has failed, and is sent only if the person asks for it again. */
  hasUnsentVideo?: boolean
}

export interface LocalActionItem {
  key: string
  action: string
  owner: string | null
  /** As the model called the owner, if that is a speaker: by the letter. */
  writtenOwner?: string
  due: string | null
  done: boolean
  typed?: TypedField[]
}

export interface LocalRecordingDetail extends StagingTranscript {
  suggestedName: string | null
  oneLinerSummary: string | null
  summaryMarkdown: string | null
  /** Why the last attempt at the missing summary failed. */
  summaryFailure: string | null
  sentimentMarkdown: string | null
  topicLabels: string[]
  actionItems: LocalActionItem[]
  chapters: Chapter[]
  /** Speakers, a translation or the first summary are still being made. */
  isEnriching: boolean
  createdAt: number
}

/** After that, what lies in the Trash of this computer is deleted for good. */
export const LOCAL_TRASH_RETENTION_DAYS = TRASH_RETENTION_DAYS

export interface TrashedLocalRow {
  clientStagingId: StagingId
  title: string | null
  suggestedName: string | null
  sourceFilename: string | null
  surface: string | null
  durationSeconds: number | null
  createdAt: number
  trashedAt: number
  /** Once it is restored, it goes to the cloud. */
  isCloudBound?: boolean
}

export interface DeletedRecording {
  clientStagingId: StagingId
  filesDeleted: number
}

export interface QueueJobView {
  jobId: string
  userId: string
  status: QueueJobStatus
  enqueuedAt: number
  startedAt: number | null
  completedAt: number | null
  errorMessage: string | null
  sourcePanel: OfflineQueueSourcePanel
  displayName: string | null
  audioPath: string
  /** The recording that it made. */
  clientStagingId?: StagingId
  /** 0 while it runs, null once it has ended. */
  position: number | null
  /** It failed and its file was kept, so `retryFailedJob` can queue it again. */
  canRetry: boolean
}

/** The part of `offline.queue` that reads and changes the recordings on this computer. */
export const localRecordings = {
  listAllForUser: request<() => IpcResult<{ rows: LocalRecordingRow[]; online: boolean }>>(
    'offline:queue:list-all-for-user',
  ),
  listLocalOnly: request<() => OfflineSyncRow[]>('offline:queue:list-local-only'),
  listStrandedStaging: request<() => IpcResult<{ rows: StrandedStagingRow[] }>>('offline:queue:list-stranded-staging'),
  listArrived: request<() => IpcResult<{ recordings: ArrivedRecording[] }>>('offline:queue:list-arrived'),
  readStagingJson: request<(clientStagingId: StagingId) => IpcResult<LocalRecordingDetail>>(
    'offline:queue:read-staging-json',
  ),
  getAudioPath:
    request<(clientStagingId: StagingId) => IpcResult<{ fileUrl: string; isVideo: boolean }>>(
      'offline:queue:get-audio-path',
    ),
  renameLocalRow: adapted(
    request<(rename: z.infer<typeof schemas.rename>) => IpcResult<{ title: string }>>('offline:queue:rename-local-row'),
    (call) => (clientStagingId: StagingId, title: string) => call({ clientStagingId, title }),
  ),
  /** An empty name clears the label's name. */
  setSpeakerName: request<
    (
      clientStagingId: StagingId,
      label: string,
      name: string,
    ) => IpcResult<{ speakerNames: Record<string, string> }, 'SPEAKERS_PENDING'>
  >('offline:queue:set-speaker-name'),
  setSegmentSpeaker: request<
    (change: z.infer<typeof schemas.segmentSpeakerChange>) => IpcResult<unknown, 'SPEAKERS_PENDING' | 'LINES_CHANGED'>
  >('offline:queue:set-segment-speaker'),
  setLocalActionItem: request<
    (change: z.infer<typeof schemas.actionItemChange>) => IpcResult<{ item: LocalActionItem }, 'ITEMS_CHANGED'>
  >('offline:queue:set-local-action-item'),
  /** A recording came, went, or changed its name or state. */
  onRecordingsChanged: push.disposer<[]>('offline:queue:recordings-changed'),
  onTranscriptChanged: push.disposer<[clientStagingId: StagingId]>('offline:queue:transcript-changed'),
}

/** The part of `offline.queue` that removes recordings. */
export const localTrash = {
  trashLocalRow: request<
    (clientStagingId: StagingId) => IpcResult<{ clientStagingId: StagingId; trashedAt: number }, 'IN_CLOUD' | 'SYNCING'>
  >('offline:queue:trash-local-row'),
  restoreLocalRow: request<(clientStagingId: StagingId) => IpcResult<{ clientStagingId: StagingId }>>(
    'offline:queue:restore-local-row',
  ),
  listTrashedLocal: request<() => IpcResult<{ rows: TrashedLocalRow[] }>>('offline:queue:list-trashed-local'),
  /** For good, whether it is in the Trash or not. */
  deleteLocalRow: request<(clientStagingId: StagingId) => IpcResult<DeletedRecording, 'SYNCING'>>(
    'offline:queue:delete-local-row',
  ),
  deleteLocalRowForever: request<
    (clientStagingId: StagingId) => IpcResult<DeletedRecording, 'SYNCING' | 'NOT_IN_TRASH'>
  >('offline:queue:delete-local-row-forever'),
}

/** The part of `offline.queue` that holds the files which wait for their transcription. */
export const transcriptionQueue = {
  /** The running and the waiting jobs, then the latest that have ended. */
  list: request<() => QueueJobView[]>('offline:queue:list'),
  /** Leaves the running job alone. */
  cancelAll: request<() => { cancelled: number }>('offline:queue:cancel-all'),
}

export interface LocalScreenshot {
  id: string
  /** Into the recording. */
  timestamp: Seconds
  width: number
  height: number
  url: string
}

export interface AttachedMeetingVideo {
  clientStagingId: StagingId
  /** Nothing had to be made. */
  alreadyAttached: boolean
  screenshotCount: number
  /** When the picture begins. */
  offsetSec: Seconds
}

/** `BUSY` passes; the others stay. */
export type AttachRefusal = 'IN_CLOUD' | 'TRIMMED' | 'VIDEO_MISSING' | 'NO_AUDIO' | 'MUX_FAILED'

/** The screen video of a meeting that is kept on this computer. */
export const meetingVideo = {
  getScreenshots: request<(clientStagingId: StagingId) => IpcResult<{ screenshots: LocalScreenshot[] }, 'NOT_FOUND'>>(
    'offline:queue:get-screenshots',
  ),
  /** Does nothing for one that is not there. */
  deleteScreenshot: request<(clientStagingId: StagingId, shotId: string) => IpcResult>(
    'offline:queue:delete-screenshot',
  ),
  attachMeetingVideo: request<
    (video: z.infer<typeof schemas.meetingVideo>) => IpcResult<AttachedMeetingVideo, AttachRefusal>
  >('offline:queue:attach-meeting-video'),
}

/** What a recording would send: at the level `text`, at `audio`, and at `everything`. */
export interface CloudSyncSize {
  clientStagingId: StagingId
  transcriptBytes: number
  audioBytes: number
  /** False for an estimate: the sound would be taken out of the film first. */
  audioExact: boolean
  recordingBytes: number
  hasVideo: boolean
}

/** The part of `offline.queue` that tells how much a sync would send. Recordings that are not the user's are left out. */
export const cloudSyncSizes = {
  cloudSyncSizes: request<(stagingIds: StagingId[]) => IpcResult<{ sizes: CloudSyncSize[] }>>(
    'offline:queue:cloud-sync-sizes',
  ),
}

export const offlineQueue = {
  ...transcriptionQueue,
  ...localRecordings,
  ...localTrash,
  ...meetingVideo,
  ...cloudSyncSizes,
  ...videoLeg,
  ...outboundQueue,
  ...cloudRequests,
  ...bulkSync,
  ...localSearch,
  ...spelling,
}
