/**
 * A screen recording reaches the cloud as two legs, its audio and its video. The id of a leg's media is stored before
 * its first byte is sent, so that a later pass resumes that media in place of starting another.
 */
import { APIError } from '@renderer/lib/cloud/api-error'
import {
  BYTES_MISSING,
  type CompletedUpload,
  NOT_RESUMABLE,
  type NotResumableReason,
  type ResumedUpload,
  type StartedUpload,
  type UploadStartRequest,
  type UploadTarget,
} from '@shared/cloud/uploads'
import { errorCode, errorMessage } from '@shared/errors'
import type { UploadQueueItem } from './queue-item'
import { completeUpload, getMedia, markUploadFailed, resumeUpload } from './requests'
import { type LegFile, sendFileInParts } from './transfer'

export type Leg = 'audio' | 'video'

export type LegStartData = Omit<UploadStartRequest, 'sizeBytes' | 'idempotencyKey'> & { sourceType: string }

export interface LegDependencies {
  /** The row as it is now. */
  current(): UploadQueueItem
  /** Resolves when memory and table have the updates. */
  persist(updates: Partial<UploadQueueItem>): Promise<void>
  start(request: UploadStartRequest): Promise<StartedUpload>
  /** One PUT with retries, as `putWithRetries`. */
  put(
    url: string,
    body: Blob,
    contentType: string,
    label: string,
    onProgress?: (percent: number) => void,
    signal?: AbortSignal,
  ): Promise<void>
  progress?(percent: number): void
  signal?: AbortSignal
}

interface LegUpload {
  leg: Leg
  file: LegFile
  contentType: string
  deps: LegDependencies
}

/** The confirmed media id, or null when the pending media is of no use. */
type Resumed = Promise<string | null>

const ABANDON_REASONS: unknown[] = ['deleted', 'other_file'] satisfies NotResumableReason[]

export function legIdempotencyKey(captureSessionId: string, leg: Leg, attempt: number): string {
  return `desktop-screen:${captureSessionId}:${leg}:${attempt}`
}

/** Resolves once the service has confirmed the leg's bytes. After a rejection the next call goes on where this one ended. */
export async function ensureLegUploaded(leg: Leg, file: LegFile, startData: LegStartData, deps: LegDependencies) {
  const upload = { leg, file, contentType: startData.contentType, deps }
  let sessionId = deps.current().serverSessionId
  let mediaId = deps.current()[`${leg}MediaId`]
  if (mediaId) return { mediaId, sessionId }

  const pendingId = deps.current()[`${leg}PendingMediaId`]
  if (pendingId) {
    mediaId = await resumePendingRow(upload, pendingId)
    if (!mediaId) await deps.persist({ [`${leg}PendingMediaId`]: null, [`${leg}Attempt`]: attemptOf(upload) + 1 })
  }
  if (!mediaId) {
    const started = await startLeg(upload, startData)
    sessionId = started.sessionId
    mediaId = await sendLeg(upload, started.mediaId, started)
  }
  await deps.persist({ [`${leg}MediaId`]: mediaId, [`${leg}PendingMediaId`]: null })
  return { mediaId, sessionId }
}

/** A failed completion is not reported: the service would then refuse for good the bytes that it already holds. */
export async function putAndComplete(
  mediaId: string,
  file: LegFile,
  contentType: string,
  label: string,
  deps: Pick<LegDependencies, 'put' | 'progress' | 'signal'>,
  target: UploadTarget,
): Promise<CompletedUpload> {
  const put = (url: string, body: Blob) => deps.put(url, body, contentType, label, deps.progress, deps.signal)
  const parts = await sendFileInParts(file, contentType, target, put, deps).catch(async (error: unknown) => {
    // Whoever cancels reports that.
    if (!deps.signal?.aborted) await reportFailed(mediaId, errorMessage(error) || 'Upload failed', `(${label})`)
    throw error
  })
  const uploadId = target.multipartUpload?.uploadId
  const multipartUpload = uploadId && parts ? { uploadId, parts } : undefined
  return completeUpload({ mediaId, skipAutoTranscription: true, multipartUpload })
}

async function startLeg(upload: LegUpload, { projectIds, ...startData }: LegStartData): Promise<StartedUpload> {
  const { leg, file, deps } = upload
  deps.signal?.throwIfAborted()
  const started = await deps.start({
    ...startData,
    ...(projectIds?.length ? { projectIds } : {}),
    sizeBytes: file.size,
    idempotencyKey: legIdempotencyKey(deps.current().sessionId, leg, attemptOf(upload)),
  })
  await deps.persist({
    [`${leg}PendingMediaId`]: started.mediaId,
    ...(leg === 'audio' && { serverSessionId: started.sessionId }),
  })
  return started
}

async function sendLeg({ leg, file, contentType, deps }: LegUpload, mediaId: string, target: UploadTarget) {
  return (await putAndComplete(mediaId, file, contentType, `R2 ${leg} upload`, deps, target)).mediaId ?? mediaId
}

async function resumePendingRow(upload: LegUpload, mediaId: string): Resumed {
  const media = await getMedia(mediaId).catch((error: unknown) => {
    if (error instanceof APIError && [403, 404].includes(error.status)) return null
    throw error
  })
  if (!media || media.deleted_at) return null
  if (['queued', 'processing', 'completed', 'uploaded'].includes(media.status)) return mediaId
  if (media.status === 'uploading') return resumeUploadingRow(upload, mediaId)
  if (media.status === 'failed') return resumeFailedRow(upload, mediaId)
  throw new Error(`${upload.leg} leg row ${mediaId} is in an unexpected state (${media.status})`)
}

async function resumeUploadingRow(upload: LegUpload, mediaId: string): Resumed {
  try {
    return await confirmHeldBytes(mediaId)
  } catch (error) {
    if (errorCode(error) !== BYTES_MISSING) throw error
  }
  console.warn(`[UploadCoordinator] ${upload.leg} leg row ${mediaId} has no bytes in R2; reopening it`)
  await reportFailed(mediaId, 'RESUME_AFTER_RESTART', `for the ${upload.leg} leg on resume`)
  return resumeFailedRow(upload, mediaId)
}

async function resumeFailedRow(upload: LegUpload, mediaId: string): Resumed {
  const { file, contentType } = upload
  let target: ResumedUpload
  try {
    target = await resumeUpload({ mediaId, sizeBytes: file.size, contentType })
  } catch (error) {
    const reason = error instanceof APIError && error.code === NOT_RESUMABLE ? error.body?.reason : null
    if (reason === 'has_transcript') return mediaId
    if (reason === 'bytes_present') return confirmHeldBytes(mediaId)
    if (ABANDON_REASONS.includes(reason)) return null
    throw error
  }
  // The parts that storage holds are those of another file.
  if (target.expectedSizeBytes !== file.size) return null
  return sendLeg(upload, mediaId, target)
}

async function confirmHeldBytes(mediaId: string): Promise<string> {
  return (await completeUpload({ mediaId, skipAutoTranscription: true })).mediaId ?? mediaId
}

async function reportFailed(mediaId: string, reason: string, where: string): Promise<void> {
  await markUploadFailed(mediaId, reason).catch((error: unknown) => {
    console.error(`[UploadCoordinator] markUploadFailed escalated ${where}:`, error)
  })
}

function attemptOf({ leg, deps }: LegUpload): number {
  return deps.current()[`${leg}Attempt`] ?? 0
}
