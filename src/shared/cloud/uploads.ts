import type { Seconds } from '../time/durations'
import type { MediaStatus } from './sessions'

/** Part n holds the bytes from (n − 1) × `partSizeBytes` on. */
export interface MultipartUpload {
  uploadId: string
  partSizeBytes: number
  /** Every part of the file, with a signed address that lasts `expiresIn` seconds. */
  parts: { partNumber: number; url: string; expiresIn: number }[]
  /** After a resume: what storage holds already. */
  uploadedParts?: (SentPart & { Size: number })[]
}

export interface SentPart {
  PartNumber: number
  ETag: string
}

/** The service chooses one of the two. `uploadUrl` is signed with the content type. */
export interface UploadTarget {
  uploadUrl?: string
  multipartUpload?: MultipartUpload
}

/** `POST /upload/start`. The same `idempotencyKey` gives the same media. */
export interface UploadStartRequest {
  filename: string
  contentType: string
  sizeBytes: number
  sourceType?: string
  recordingName?: string
  durationSec?: number
  /** ISO text: when the recording ended. It may be sent days later. */
  recordedAt?: string
  /** The work session that this media joins. */
  sessionId?: string
  projectIds?: string[]
  idempotencyKey?: string
  /** Asks whether the person has uploaded this file before, which is then the answer, and nothing was started. */
  checkDuplicate?: boolean
  /** The person was asked, and wants a second copy: of a possible duplicate, or of a file that the service holds. */
  confirmDuplicate?: boolean
  forceNew?: boolean
}

/** The service holds this very file. Nothing was started. */
export interface HeldUpload {
  existingMediaId: string
  durationSeconds?: number
}

export interface PossibleDuplicate {
  possibleDuplicate: true
  mediaId: string
  /** Null while it is being transcribed. */
  transcriptId: string | null
  uploadedAt: string
  minutesAgo: number
  name: string
}

export interface StartedUpload extends UploadTarget {
  mediaId: string
  sessionId: string
  key: string
}

/** `POST /upload/complete`. Without `multipartUpload` the parts that storage holds are taken, if they are all there. */
export interface UploadCompleteRequest {
  mediaId: string
  skipAutoTranscription?: boolean
  /** Of the whole file, in hexadecimal. */
  sha256?: string
  multipartUpload?: { uploadId: string; parts: SentPart[] }
  /** Of a meeting's screen video: it gets the sound of that meeting, and begins at this moment of it. */
  pictureStartsAtSec?: Seconds
}

export interface CompletedUpload {
  success: true
  mediaId?: string
}

/** With it begins the idempotency key of a file that a person has picked. */
export const FILE_KEY_PREFIX = 'desktop-file:'

/** The code of the refusal to complete an upload whose bytes are not all in storage. */
export const BYTES_MISSING = 'BYTES_MISSING'

/** `POST /upload/resume`, for a media that failed. */
export interface UploadResumeRequest {
  mediaId: string
  sizeBytes: number
  contentType: string
}

export interface ResumedUpload extends UploadTarget {
  success: true
  mediaId: string
  key: string
  expectedSizeBytes: number
  resumedParts: number
}

/** The code of the refusal to resume; its body has a `reason`. */
export const NOT_RESUMABLE = 'NOT_RESUMABLE'
export type NotResumableReason = 'has_transcript' | 'bytes_present' | 'deleted' | 'other_file'

/** The code of another service's refusal to start an upload twice. Its body names the first one's `mediaId`. */
export const START_UPLOAD_RACE = 'START_UPLOAD_RACE'

/** `GET /media/:id`. The addresses are signed, need no token and serve ranges. */
export interface Media {
  id: string
  session_id: string
  status: MediaStatus
  error_text: string | null
  storage_path: string | null
  created_at: string
  deleted_at: string | null
  downloadUrl?: string
  audioDownloadUrl?: string
  /** The picture that was recorded with this sound. */
  originalVideoUrl?: string
}

/** `GET /upload/capabilities` */
export interface UploadCapabilities {
  /** The service can add a video to a recording whose sound was uploaded first. */
  attachOriginal?: boolean
}

/** `POST /upload/original/start` */
export interface OriginalStartRequest extends Pick<UploadStartRequest, 'filename' | 'contentType' | 'sizeBytes'> {
  /** Of the sound. */
  mediaId: string
}

export interface StartedOriginal extends UploadTarget {
  key: string
}

/** `POST /upload/original/complete` */
export interface OriginalCompleteRequest extends Pick<UploadCompleteRequest, 'mediaId' | 'multipartUpload'> {
  key: string
  filename: string
}

export interface AttachedOriginal {
  originalStoragePath: string
  alreadyAttached: boolean
}

/** The code of the refusal to attach a video; its body has a `reason`. */
export const ORIGINAL_NOT_ATTACHED = 'ORIGINAL_NOT_ATTACHED'
export type OriginalNotAttachedReason = 'already_attached' | 'bytes_missing' | 'deleted'
