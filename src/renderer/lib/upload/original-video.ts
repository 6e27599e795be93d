/** Of a large video the sound is uploaded and transcribed first. The video then joins that recording in the cloud. */
import { APIError } from '@renderer/lib/cloud/api-error'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import {
  type AttachedOriginal,
  ORIGINAL_NOT_ATTACHED,
  type OriginalNotAttachedReason,
  type SentPart,
  type StartedOriginal,
} from '@shared/cloud/uploads'
import { errorCode, errorMessage } from '@shared/errors'
import { isNonEmptyText } from '@shared/json'
import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { putOnce } from './put'
import { abortOriginal, type Caller, completeOriginal, getUploadCapabilities, startOriginal } from './requests'
import { fileReaderOf, sendFileInParts } from './transfer'

export const EXTRACT_AUDIO_MIN_BYTES = 200 * 1024 * 1024
const ORIGINAL_UPLOAD_MAX_ATTEMPTS = 3
const ORIGINAL_UPLOAD_RETRY_BASE_DELAY_MS = 2 * SECOND

const VIDEO_EXTENSION = /\.(mp4|m4v|mov|mkv|webm|avi|wmv|asf|mpe?g|ts|mts|m2ts|3gp|flv|ogv)$/i
const RETRYABLE_STATUSES = [0, 408, 425, 429, 500, 502, 503, 504, 522, 524]

interface OriginalVideoUpload {
  /** Of the sound that was uploaded first. */
  mediaId: string
  video: File
  /** Percent. */
  onProgress?(percent: number): void
  signal?: AbortSignal
  maxAttempts?: number
  retryBaseDelayMs?: Milliseconds
}

type OriginalVideoOutcome =
  | { ok: true; originalStoragePath: string | null; alreadyAttached: boolean }
  | { ok: false; cancelled: true }
  | { ok: false; cancelled: false; error: string; code?: string; reason?: string }

export function isLikelyVideoFile({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return type ? type.startsWith('video/') : VIDEO_EXTENSION.test(name)
}

export function shouldUploadAudioFirst(file: Pick<File, 'name' | 'type' | 'size'>): boolean {
  return isLikelyVideoFile(file) && file.size >= EXTRACT_AUDIO_MIN_BYTES
}

export function extractedAudioName(videoName: string): string {
  return `${videoName.replace(/\.[^.]*$/, '')}.m4a`
}

let capability: Promise<boolean> | null = null

/** A no is asked again the next time: the service may only have been out of reach. */
export function serverCanAttachOriginal(): Promise<boolean> {
  capability ??= getUploadCapabilities()
    .then(({ attachOriginal }) => attachOriginal === true)
    .catch(() => false)
    .then((canAttach) => {
      if (!canAttach) capability = null
      return canAttach
    })
  return capability
}

export function resetOriginalUploadCapabilityCache(): void {
  capability = null
}

/** Never rejects. Called again after a failure, it sends only the video. */
export async function uploadOriginalVideo(upload: OriginalVideoUpload): Promise<OriginalVideoOutcome> {
  const { signal, onProgress, maxAttempts = ORIGINAL_UPLOAD_MAX_ATTEMPTS } = upload
  const { retryBaseDelayMs = ORIGINAL_UPLOAD_RETRY_BASE_DELAY_MS } = upload
  const caller = { signal, userId: getCurrentUserId() }
  for (let attempt = 1; ; attempt++) {
    if (signal?.aborted) return { ok: false, cancelled: true }
    onProgress?.(0)
    try {
      return { ok: true, ...(await attemptUpload(upload, caller)) }
    } catch (error) {
      if (signal?.aborted || isAbort(error)) return { ok: false, cancelled: true }
      if (reasonOf(error) === 'already_attached') return { ok: true, originalStoragePath: null, alreadyAttached: true }
      if (attempt >= maxAttempts || !isRetryableOriginalUploadError(error)) return failureOf(error)
      console.warn(`[original-video-upload] attempt ${attempt} of ${maxAttempts} failed; retrying:`, error)
      await delay(retryBaseDelayMs * 3 ** (attempt - 1), signal)
    }
  }
}

function isRetryableOriginalUploadError(error: unknown): boolean {
  if (isAbort(error)) return false
  const { status } = (error ?? {}) as { status?: number }
  if (status === 409) return reasonOf(error) === 'bytes_missing'
  return status === undefined || RETRYABLE_STATUSES.includes(status)
}

async function putWholeFile(
  file: Blob,
  url: string,
  signal?: AbortSignal,
  onProgress?: (percent: number) => void,
): Promise<void> {
  const typed = file.type ? file : new Blob([file], { type: 'application/octet-stream' })
  const options = { signal, onProgress: (sent: number) => onProgress?.((sent / file.size) * 100) }
  await putOnce(url, typed, 'Video upload', options)
}

/** A failed one leaves nothing behind in the cloud, so the next starts afresh. */
async function attemptUpload({ mediaId, video, onProgress }: OriginalVideoUpload, caller: Caller) {
  const contentType = video.type || 'application/octet-stream'
  const facts = { mediaId, filename: video.name, contentType, sizeBytes: video.size }
  const target = await startOriginal(facts, caller)
  try {
    const parts = await sendVideo(video, target, caller, onProgress)
    const uploadId = target.multipartUpload?.uploadId
    const multipartUpload = uploadId && parts ? { uploadId, parts } : undefined
    const reply = await completeOriginal({ mediaId, key: target.key, filename: video.name, multipartUpload }, caller)
    return attachedIn(reply)
  } catch (error) {
    void abortOriginal({ mediaId, key: target.key, uploadId: target.multipartUpload?.uploadId }).catch(() => {})
    throw error
  }
}

async function sendVideo(
  video: File,
  target: StartedOriginal,
  { signal }: Caller,
  progress?: (percent: number) => void,
): Promise<SentPart[] | null> {
  if (target.uploadUrl) return putWholeFile(video, target.uploadUrl, signal, progress).then(() => null)
  return sendFileInParts(fileReaderOf(video), video.type, target, { signal, progress, label: 'Video upload' })
}

/** A success without a place in storage is none. */
function attachedIn({ originalStoragePath, alreadyAttached }: AttachedOriginal) {
  if (!isNonEmptyText(originalStoragePath)) throw new APIError('The video was not attached', 200, 'NOT_CONFIRMED')
  return { originalStoragePath, alreadyAttached: alreadyAttached === true }
}

function failureOf(error: unknown): OriginalVideoOutcome {
  const message = error == null ? '' : errorMessage(error)
  return {
    ok: false,
    cancelled: false,
    error: message || 'Video upload failed',
    code: errorCode(error),
    reason: reasonOf(error),
  }
}

function reasonOf(error: unknown): OriginalNotAttachedReason | undefined {
  if (!(error instanceof APIError) || error.code !== ORIGINAL_NOT_ATTACHED) return undefined
  return error.body?.reason as OriginalNotAttachedReason | undefined
}

function isAbort(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'AbortError'
}
