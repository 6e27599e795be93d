/** How the sound of a live recording is saved. The paths lie below `/streaming/session/:id`. */
import type { Milliseconds, Seconds } from '../time/durations'
import type { CloudTranscriptSegment } from './transcripts'

/** `POST …/multipart/start` */
export interface LiveMultipartStart {
  uploadId: string
  storagePath: string
  partSize: number
}

export interface LivePart {
  partNumber: number
  ETag: string
}

/** What `POST …/multipart/complete` takes to finalize too, and `POST …/finalize` as form fields beside `audio`. */
export interface LiveRecordingFacts {
  segments: CloudTranscriptSegment[]
  duration: Seconds
  recordingName: string
  /** ISO text: when the recording ended, for its save may take long. Older clients don't say. */
  recordedAt?: string
  /** The stretches that the relay never heard. The service transcribes them after the save. */
  liveUnsentRanges?: { startMs: Milliseconds; endMs: Milliseconds }[]
}

/** In the 409 of a completion, one for each part that storage does not hold as it was named. */
export interface LivePartResult {
  fileType: 'audio'
  success: boolean
  partNumber: number
}

/**
 * The refusal of `POST …/recover`, which takes a `recordingName` and saves whatever has arrived of a recording that its
 * computer never saved.
 */
export const SESSION_RUNNING = 'SESSION_RUNNING'

/** A repeated finalize gives the same ids. */
export interface FinalizeResult {
  transcriptId: string
  mediaId: string
}
