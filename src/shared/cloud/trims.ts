import type { Seconds } from '../time/durations'
import type { TranscriptTrim } from './transcripts'

/** Why the cloud can't trim a recording now. */
export type CloudTrimBlock = 'PROCESSING' | 'NO_LENGTH'

/** `GET /transcripts/:id/trim`. Times count from the start of the whole recording. */
export interface CloudTrimOptions {
  durationSec: Seconds | null
  /** Null for a recording without speech. */
  lastSpeechSec: Seconds | null
  trim: TranscriptTrim | null
  blocked: CloudTrimBlock | null
}

/** `POST /transcripts/:id/trim` with `{ startSec, endSec }`. The stored media stays whole. */
export interface TrimmedTranscript {
  success: true
  transcriptId: string
  trim: TranscriptTrim
}

/** `DELETE /transcripts/:id/trim` */
export interface UntrimmedTranscript {
  success: true
  transcriptId: string
  /** Whether the text still has what the person changed in it since the trim. */
  editsKept: boolean
}
