/** How the words are written down. What is absent leaves them as they were heard. */
export interface TextOptions {
  /** False leaves out "um", "uh" and the like. */
  fillerWords?: boolean
  /** Hides e-mail addresses and the numbers of phones, cards and accounts. */
  piiRedaction?: boolean
  profanityFilter?: boolean
  punctuate?: boolean
  /** False writes everything in small letters. */
  formatText?: boolean
}

export interface TranscriptionOptions extends TextOptions {
  /** False finds no speakers. */
  diarize?: boolean
  /** The code of a language that the words are translated into as well. */
  translateTo?: string
}

/** `POST /transcribe`: has the cloud write the words of a media that it holds. */
export interface TranscriptionRequest extends TranscriptionOptions {
  mediaId: string
  /** The picture that was recorded with this sound. */
  linkedMediaId?: string
  /** Absent: it is detected. */
  language?: string
}

export interface StartedTranscription {
  jobId: string
  mediaId: string
  status: string
}

/** The codes of the refusals to start. */
export const ALREADY_TRANSCRIBING = 'ALREADY_TRANSCRIBING'
/** The picture was asked for, and its sound is a media of its own. The body names that. */
export const DUAL_TRACK_VIDEO_LEG = 'DUAL_TRACK_VIDEO_LEG'
/** The body has a `reason`. */
export const LINKED_MEDIA_NOT_ELIGIBLE = 'LINKED_MEDIA_NOT_ELIGIBLE'
export const AUDIO_EXTRACTION_IN_PROGRESS = 'AUDIO_EXTRACTION_IN_PROGRESS'
/** With status 400: the service has no sound that it can read. */
export const FILE_PROCESSING_FAILED = 'FILE_PROCESSING_FAILED'

export type LinkedMediaReason = 'already_completed' | 'already_billed' | 'not_video'
