import type { StagingId } from '../ids'
import type { SyncLevel } from '../recordings/levels'
import type { Seconds } from '../time/durations'
import type { ActionItem, CloudTranscriptSegment, SyncScope, TranscriptDetail } from './transcripts'

export const RECOVER_OFFLINE_PATH = '/api/v1/protected/transcripts/recover-offline'

/**
 * `POST /transcripts/recover-offline`: a recording that was transcribed on a computer. The same `clientStagingId` gives
 * the same transcript, whose words a repeat leaves as they are; it can add the sound.
 */
export interface LocalRecordingUpload
  extends Pick<
    TranscriptDetail,
    'language' | 'attendeeNames' | 'oneLinerSummary' | 'summaryMarkdown' | 'suggestedTranscriptName' | 'topicLabels'
  > {
  clientStagingId: StagingId
  /** What the person calls it, else the name of the file that it was made from. */
  sourceFilename?: string
  /** ISO text. */
  recordedAt?: string
  sourceType: 'meeting' | 'live' | 'upload'
  durationSeconds: Seconds
  speechModel: string
  syncScope: Exclude<SyncLevel, 'local'>
  segments: CloudTranscriptSegment[]
  actionItems: ActionItem[]
  /** An upload that the service has confirmed. */
  audioMediaId?: string
}

/** Also `GET /local-transcripts/:clientStagingId`: what became of an upload whose answer was lost. */
export interface RecoveredRecording {
  transcriptId: string
  mediaId: string
}

/** The code of the refusal when `audioMediaId` names no upload that can be used. Send the sound again. */
export const SOUND_NOT_FOUND = 'SOUND_NOT_FOUND'

/** `PATCH /transcripts/:id/sync-scope`. The last request wins, whatever its `oldScope`. */
export interface SyncScopeChange {
  resourceType: 'transcript'
  resourceId: string
  newScope: SyncScope
  oldScope?: SyncScope
}

/** `POST /transcripts/:id/chapters` takes a list of these as `chapters`, in place of those that it has. */
export interface LocalChapterUpload {
  start: Seconds
  end: Seconds
  headline: string
  summary: string
}

export interface SavedChapters {
  success: true
  transcriptId: string
  written: boolean
  chapterCount: number
}
