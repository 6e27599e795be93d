import { APIError, sendJson } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'

export interface UploadRequest {
  filename: string
  contentType: string
  sizeBytes: number
  durationSecondsHint?: number
  [further: string]: unknown
}

export interface StartedUpload {
  mediaId: string
  uploadUrl: string
  key: string
  sessionId: string
}

export function startUpload({ durationSecondsHint, ...fields }: UploadRequest): Promise<StartedUpload> {
  return sendJson('POST', apiPath`/upload/start`, { ...fields, duration_seconds_hint: durationSecondsHint })
}

/** The address is signed and not the service's own, so the token stays here. */
export async function uploadAttachmentToR2(uploadUrl: string, file: Blob): Promise<void> {
  const reply = await fetch(uploadUrl, { method: 'PUT', body: file })
  if (!reply.ok) throw new APIError(`Upload failed: ${reply.status} ${reply.statusText}`, reply.status)
}
