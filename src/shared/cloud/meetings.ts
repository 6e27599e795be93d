/** How a meeting is saved in the cloud, and its notes. */
import type { SummaryBlueprint } from '../summary/blueprint'
import type { FinalizeResult } from './finalize'
import type { CloudTranscriptSegment } from './transcripts'

/**
 * The field `meeting` of the form of `POST /meetings/finalizeMeetingNotes`, as JSON. Beside it stand `sessionId` and
 * `liveUnsentRanges` for a streaming session, and the sound: as the file `audio`, or as a `storagePath` of that session.
 */
export interface FinalizedMeeting {
  /** Makes a repeated save without a streaming session find the first one. */
  meetingSessionId: string
  title: string
  attendees: string[]
  notes: string
  segments: CloudTranscriptSegment[]
  /** By the label on the segments, such as `0:A`. */
  speakerMap: Record<string, string>
  /** `unknown`: the person did not type the name. */
  sources: Record<string, { source: 'typed' | 'unknown' }>
  templateId: string | null
  projectId: string | null
  /** ISO text: when the meeting ended. Its save may have waited for days. */
  recordedAt?: string
}

export interface MeetingSavedReply extends FinalizeResult {
  success: true
  workSessionId: string
  /** False for a meeting that was saved without sound, also when a later try brings some. */
  hasAudio: boolean
}

/** A service may keep the sound and make no transcript. This one never does. */
export interface MeetingStoredReply {
  success: true
  storedOnly: true
  mediaId?: string
}

/** The code of a 409 while another save of the meeting runs. Its body has `winnerFailed` when that save failed. */
export const FINALIZE_RACE_IN_PROGRESS = 'FINALIZE_RACE_IN_PROGRESS'

/** `POST /meetings/enhance-stream`. The stream's text is the model's write-up, for `mergeWriteUp`. */
export interface EnhanceRequest {
  title: string
  notes: string
  transcriptText: string
  blueprint: SummaryBlueprint | null
  model?: string
  /** Of a recording in the cloud, whose own text then counts. While that has no summary, the write-up becomes it. */
  transcriptId?: string
}

export interface TranscriptNotes {
  /** What the person wrote. */
  contentMarkdown: string
  enhancedContent: string | null
  /** Empty for those that a computer had written before it cut words off. */
  enhancedAt: string | null
  templateId: string | null
}

/** The code of a refused change whose `replaces` is no longer what the account has. */
export const NOTES_CHANGED = 'NOTES_CHANGED'

/** `PUT /transcripts/:id/notes`. What is left out stays as it is. */
export interface NotesChange {
  contentMarkdown?: string
  enhancedContent?: string
  /** Of the enhanced notes. Null is none. */
  templateId?: string | null
  /**
   * Of the trim whose words a model has written the enhanced notes from, null for the whole recording. Left out, they were
   * only edited.
   */
  trimmedAt?: string | null
  /** The enhanced notes were written before a trim on the computer cut words off, so only the owner reads them. */
  isUncut?: boolean
  /** The text that this one is to take the place of, without its pictures. Left out, it replaces any. */
  replaces?: string
}

/** The event `done` of `POST /transcripts/:id/notes/fill-in`, which stores nothing. */
export interface FilledInNotes {
  notes: { enhancedContent: string }
}

/** `PUT /transcripts/:id/notes/save-with-claims` */
export interface ClaimedNotes extends NotesChange {
  enhancedContent: string
  /** The AI blocks that the person has edited, and which so became their own. */
  claimedRangeIds: string[]
}

/** Of a request with a meeting's notes, which hold its pictures, or with its whole sound. */
export const LARGEST_MEETING_BODY_BYTES = 256 * 1024 * 1024
