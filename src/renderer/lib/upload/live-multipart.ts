/** The single steps by which the sound of a live recording goes to object storage. None of them retries. */
import { APIError, badReply, fetchWithAuthRaw, withReadLimit } from '@renderer/lib/cloud/client'
import { apiPath, withQuery } from '@renderer/lib/cloud/path'
import type { LiveMultipartStart, LivePart, LiveRecordingFacts } from '@shared/cloud/finalize'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import {
  assertLiveSessionNotDiscarded,
  isSessionDiscardedResponse,
  serverRefusedDiscardedSession,
} from './discard-guard'
import { putOnce } from './put'

/**
 * Used when the start reply names no usable size: 5,242,880 bytes.
 */
export const DEFAULT_PART_SIZE = 5 * 1024 * 1024

/** Every one of these requests may be repeated, so giving up on a silent service loses nothing. */
const REQUEST_LIMIT_MS = 5 * MINUTE
const fileType = 'audio'

/**
 * `text` is the raw reply, kept for error messages and for recognizing a discarded session. `body`
 * is null unless the text parses to a record, so callers read its fields with `?.` or a fallback.
 */
interface LiveReply {
  ok: boolean
  status: number
  text: string
  body: Record<string, unknown> | null
}

/**
 * Has its own class so that `multipartUploadToR2` can tell this case from a real failure and fall
 * back to the path given at the start.
 */
export class MissingStoragePathError extends Error {
  override name = 'MissingStoragePathError'
  override message = 'Multipart complete returned success but no storagePath in response'
}

/**
 * Opens the upload whose `uploadId` the presign, list and complete steps must all carry. A success
 * without an id or a path is rejected as a bad reply, since no later step could work without them.
 */
export async function startR2Multipart(sessionId: string, filename: string): Promise<LiveMultipartStart> {
  const request = { fileType, contentType: contentTypeOf(filename), recordingName: filename }
  const reply = await postLive(apiPath`/streaming/session/${sessionId}/multipart/start`, request)
  if (!reply.ok) throw new APIError(`Multipart start failed (${reply.status}): ${reply.text}`, reply.status)
  const { uploadId, storagePath, partSize } = reply.body ?? {}
  if (!isNonEmptyText(uploadId) || !isNonEmptyText(storagePath)) throw badReply(reply.status)
  // A missing size becomes NaN, and NaN and 0 both give way to the default. A numeric string such
  // as "2" is accepted as 2.
  return { uploadId, storagePath, partSize: Number(partSize) || DEFAULT_PART_SIZE }
}

/** The ETag is empty when storage sent none. */
export async function uploadR2Part(sessionId: string, uploadId: string, partNumber: number, bytes: Blob) {
  // Two requests per part: the cloud hands out a URL for this part number, then the bytes go
  // straight to that URL.
  const path = apiPath`/streaming/session/${sessionId}/multipart/presign`
  const { ok, status, body } = await postLive(path, { uploadId, partNumber, fileType })
  if (!ok) throw new APIError(`Presign failed for part ${partNumber}: ${status}`, status)
  if (!isNonEmptyText(body?.url)) throw badReply(status)
  return { ETag: await putOnce(body.url, bytes, `Part ${partNumber} upload`) }
}

/** The parts that the cloud holds. Empty after any failure. */
export async function listMultipartParts(sessionId: string, uploadId: string): Promise<LivePart[]> {
  // Failure must not throw here, because the list only refines what the caller knows. With an
  // empty list `refreshParts` keeps the ETags it collected itself.
  try {
    const { ok, body } = await postLive(apiPath`/streaming/session/${sessionId}/multipart/list`, { uploadId, fileType })
    return ok && Array.isArray(body?.parts) ? body.parts : []
  } catch (error) {
    console.warn('[Streaming] multipart/list failed (non-fatal):', error)
    return []
  }
}

/** Assembles the object and leaves the session as it is. */
export async function completeR2Multipart(
  sessionId: string,
  uploadId: string,
  parts: readonly LivePart[],
  expectedParts?: number,
): Promise<{ storagePath: string }> {
  // Passing no `facts` is what sets `skipFinalize`, so the session stays open.
  const storagePath = (await postCompletion(sessionId, { uploadId, parts, expectedParts })).body?.storagePath
  if (!isNonEmptyText(storagePath)) throw new MissingStoragePathError()
  return { storagePath }
}

/** With `facts` the session is finalized too. Throws for any reply but a success. */
export async function postCompletion(
  sessionId: string,
  { uploadId, parts, expectedParts }: { uploadId: string; parts: readonly LivePart[]; expectedParts?: number },
  facts?: LiveRecordingFacts,
): Promise<LiveReply> {
  const where = 'multipart/complete'
  // Runs before anything is sent and on each retry, so a discard made between two attempts still
  // stops the next one. It also rejects when the list of discards cannot be read.
  await assertLiveSessionNotDiscarded(sessionId, where)
  // `toSorted` copies, which leaves the caller's read-only list alone. Parts collected as 2, 1, 3
  // go out as 1, 2, 3.
  const sorted = parts.toSorted((a, b) => a.partNumber - b.partNumber)
  // An `expectedParts` that is absent or 0 is left out of the request altogether.
  const upload = { fileType, uploadId, parts: sorted, ...(expectedParts && expectedParts > 0 && { expectedParts }) }
  const path = withQuery(apiPath`/streaming/session/${sessionId}/multipart/complete`, { skipFinalize: !facts })
  const reply = await postLive(path, { uploads: [upload], ...facts })
  const { ok, status, text, body } = reply
  if (ok) return reply
  // Must come before the general error, or a discarded session would look like any other failed
  // completion.
  if (isSessionDiscardedResponse(status, text)) throw await serverRefusedDiscardedSession(sessionId, where)
  // The parsed body travels with the error because `failedPartNumbers` reads the missed parts of a
  // 409 from it.
  throw new APIError(`Multipart complete failed (${status}): ${text}`, status, undefined, body ?? undefined)
}

/** Resolves whatever the status. A body that cannot be read counts as empty. */
export function postLive(path: string, request: object | FormData): Promise<LiveReply> {
  // The reply's text is read inside the limited function, so the limit covers a body that stalls
  // as well as a silent service.
  const post = async (signal: AbortSignal) => {
    // A form is passed through untouched, since `JSON.stringify` would reduce it to an empty
    // object and lose the audio.
    const body = request instanceof FormData ? request : JSON.stringify(request)
    const reply = await fetchWithAuthRaw(path, { method: 'POST', body, signal })
    const text = await reply.text().catch(() => '')
    const parsed = parseJson(text)
    return { ok: reply.ok, status: reply.status, text, body: isRecord(parsed) ? parsed : null }
  }
  return withReadLimit(post, REQUEST_LIMIT_MS, 'The request timed out.')
}

/**
 * Goes by the ending alone, and whatever is neither .wav nor .m4a is declared as WebM.
 */
function contentTypeOf(filename: string): string {
  if (filename.endsWith('.wav')) return 'audio/wav'
  return filename.endsWith('.m4a') ? 'audio/mp4' : 'audio/webm'
}
