import type { StagingId } from '@shared/ids'
import type { IpcFailure, IpcSuccessResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../operations'
import type * as schemas from '../schemas/meeting'
import type { SaveQueueStatus } from './save-queue'

export type MeetingStartOptions = z.infer<typeof schemas.startOptions>

export type ProcessingScope = z.infer<typeof schemas.processingScope>

export interface MeetingRow {
  id: string
  recording_session_id: string | null
  calendar_event_id: string | null
  title: string
  /** A JSON list. */
  attendees: string | null
  meeting_url: string | null
  meeting_platform: string | null
  status: 'recording' | 'paused' | 'enhancing' | 'completed' | 'failed'
  detection_method: z.infer<typeof schemas.detectionMethod>
  started_at: number
  ended_at: number | null
  duration_sec: number | null
  transcript_id: string | null
  server_session_id: string | null
  created_at: number
  updated_at: number
  processing_scope: ProcessingScope | null
  cloud_ai_for_meeting: 0 | 1
  /** Who started it. Null for a row that was made only to hold notes. */
  user_id: string | null
}

export type MeetingStopReason = 'no-session-id' | 'row-missing' | 'already-terminal' | 'closing-open-row'

/** A meeting that ended before anything was recorded: its start failed, or a crash came first. */
export interface UnstartedMeeting {
  id: string
  title: string
  notes: string
}

/** A recent save that has not finished. */
export interface RecoveryEntry {
  sessionId: string
  title: string
  /** In seconds. */
  duration: number
  createdAt: number
  status: SaveQueueStatus
  skipEnhance: boolean
}

export interface CloudAiDecision {
  allowed: boolean
  scope: 'cloud' | 'kept-on-this-computer' | 'unknown'
  keptOnThisComputer: boolean
  settingOn: boolean
  optedIn?: boolean
}

export type RecordingReference = z.infer<typeof schemas.recordingReference>

export interface LiveStatePatch {
  /** Null or blank removes the stored title. */
  title?: string | null
  speakerNames?: Record<string, string>
  autoNamedSpeakerLabels?: Record<string, true>
  /** In which its recording is filed. */
  collectionIds?: string[]
  screenSessionId?: string
}

export type LiveStateSaved = { saved: true } | { saved: false; error: string }

/** The meeting in which a WAV backup was recorded, as it was last shown. */
export interface RecoverMeetingContext {
  meetingSessionId: string
  title: string | null
  attendees: string[]
  speakerNames: Record<string, string>
  autoNamedSpeakerLabels: Record<string, true>
}

export type FinishRecoverResult =
  | {
      ok: true
      clientStagingId: StagingId
      /** False when the disk had room only for its words: the WAV is then the only copy of the sound. */
      hasAudio: boolean
      /** Null for a WAV that belongs to no meeting. */
      meetingSessionId: string | null
      screenSessionId: string | null
      namesApplied: number
      /** Why the names were not carried over. */
      namesError?: string
    }
  | IpcFailure<'NO_USER' | 'INVALID_INPUT' | 'NOT_FOUND' | 'NOT_READY'>

/** The share of the namespace `meeting` that brings a meeting back after a crash. */
export const meetingRecovery = {
  saveLiveState:
    request<(meetingSessionId: string, patch: LiveStatePatch) => LiveStateSaved>('meeting:save-live-state'),
  getRecoverContext: request<(wavSessionId: string) => RecoverMeetingContext | null>('meeting:get-recover-context'),
  /** Since the epoch. Null when nobody can tell. */
  findEnd: request<(meetingSessionId: string) => number | null>('meeting:find-end'),
  /** Gives the recording that this job made of an orphaned WAV its meeting's title, names and notes. */
  finishRecover: request<(jobId: string) => FinishRecoverResult>('meeting:finish-recover'),
}

export const meeting = {
  start: request<(options?: MeetingStartOptions) => MeetingRow>('meeting:start'),
  /** What was typed in a meeting of which nothing was recorded, for the next one. It is offered in one window at a time. */
  findUnstarted: request<() => UnstartedMeeting | null>('meeting:find-unstarted'),
  /** Closes the row as `failed` for that outcome, as `completed` for any other, and clears the meeting's recording state. */
  stop: request<(id?: string, outcome?: string) => { stopped: true; closed: boolean; reason: MeetingStopReason }>(
    'meeting:stop',
  ),
  pause: request<(id?: string) => { paused: true; updated: boolean }>('meeting:pause'),
  resume: request<(id?: string) => { resumed: true; updated: boolean }>('meeting:resume'),
  /** Deletes the meeting's rows. Its backups have their own operations. */
  discard: request<(id: string) => IpcSuccessResult>('meeting:discard'),
  /** For a cloud recording that was deleted for good: its meeting's notes, chat and save leave this computer too. */
  forgetCloudMeeting: request<(transcriptId: string) => void>('meeting:forget-cloud-meeting'),
  setCloudAiForMeeting: request<(meetingSessionId: string, on: boolean) => { ok: boolean }>(
    'meeting:set-cloud-ai-for-meeting',
  ),
  cloudAiDecision: request<(recording: RecordingReference) => CloudAiDecision>('meeting:cloud-ai-decision'),
  getRecoverySessions: request<() => RecoveryEntry[]>('meeting:get-recovery-sessions'),
  /** False once every call that was noticed during this meeting has ended. */
  checkStillActive: request<() => boolean>('meeting:check-still-active'),
  getLocalModeHint: request<(sessionId: string) => 'local' | 'cloud' | 'unknown'>('meeting:get-local-mode-hint'),
}

export interface ScreenPicture {
  /** A PNG. */
  dataUrl: string
  width: number
  height: number
}

export const meetingScreenshots = {
  /** The window or screen with that source id, else a display. Null when nothing could be captured. */
  captureScreen: request<(sourceId?: string) => ScreenPicture | null>('meeting:capture-screen'),
  saveScreenshot:
    request<(id: string, dataUrl: string) => { imageId: string; filePath: string } | { error: string }>(
      'meeting:save-screenshot',
    ),
  /** The display for later pictures, counted from 0. An index outside the list means no choice. */
  setCaptureDisplay: request<(displayIndex: number) => { displayCount: number }>('meeting:set-capture-display'),
}
