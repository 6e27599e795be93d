import { APIError, fetchWithAuthRaw, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import type {
  CompletedUpload,
  Media,
  ResumedUpload,
  StartedUpload,
  UploadCompleteRequest,
  UploadResumeRequest,
  UploadStartRequest,
} from '@shared/cloud/uploads'

export function startUpload({
  durationSecondsHint,
  ...fields
}: UploadStartRequest & { durationSecondsHint?: number }): Promise<StartedUpload> {
  return sendJson('POST', apiPath`/upload/start`, { ...fields, duration_seconds_hint: durationSecondsHint })
}

export async function completeUpload(request: UploadCompleteRequest): Promise<CompletedUpload> {
  return confirmed(await sendJson<CompletedUpload>('POST', apiPath`/upload/complete`, request), { success: true })
}

export function resumeUpload(request: UploadResumeRequest): Promise<ResumedUpload> {
  return sendJson('POST', apiPath`/upload/resume`, request)
}

export async function getMedia(mediaId: string): Promise<Media> {
  return readJsonWithLimit(apiPath`/media/${mediaId}`)
}

/** Throws when the service refuses, but not when it cannot be reached. */
export async function markUploadFailed(mediaId: string, error: string): Promise<void> {
  if (!mediaId) return console.warn('[multipart-upload] markUploadFailed called with empty mediaId; skipping')
  const request = { method: 'POST', body: JSON.stringify({ mediaId, error }) }
  const reply = await fetchWithAuthRaw(apiPath`/upload/failed`, request).catch((failure: unknown) => {
    console.error('[multipart-upload] Failed to mark upload as failed (network):', failure)
  })
  if (!reply || reply.ok) return
  const status = `${reply.status} ${reply.statusText}`.trim()
  console.error(`[multipart-upload] markUploadFailed returned ${status} for mediaId=${mediaId}; row remains orphaned`)
  throw new Error(
    `markUploadFailed: server rejected failure-mark for mediaId=${mediaId} (HTTP ${status}); row is still orphaned at status='queued'`,
  )
}

/** The address is signed and not the service's own, so the token stays here. */
export async function uploadAttachmentToR2(uploadUrl: string, file: Blob): Promise<void> {
  const reply = await fetch(uploadUrl, { method: 'PUT', body: file })
  if (!reply.ok) throw new APIError(`Upload failed: ${reply.status} ${reply.statusText}`, reply.status)
}
