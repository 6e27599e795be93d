/** Saves a finished live recording in the cloud. Segments are in milliseconds. */
import { APIError } from '@renderer/lib/cloud/api-error'
import { apiPath } from '@renderer/lib/cloud/path'
import type { FinalizeResult, LiveMultipartStart, LivePart, LivePartResult } from '@shared/cloud/finalize'
import type { CloudTranscriptSegment } from '@shared/cloud/transcripts'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText } from '@shared/json'
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { countParts, partRange } from '@shared/upload/parts'
import { isFinalRefusal, withRetries } from '@shared/upload/retry'
import {
  assertLiveSessionNotDiscarded,
  isSessionDiscardedResponse,
  serverRefusedDiscardedSession,
} from './discard-guard'
import { validateFinalizeResponse } from './finalize-reply'
import {
  completeR2Multipart,
  listMultipartParts,
  MissingStoragePathError,
  postCompletion,
  postLive,
  startR2Multipart,
  uploadR2Part,
} from './live-multipart'
import { appendLiveUnsentRanges, forgetLiveUnsentRanges, getLiveUnsentRanges } from './unsent-ranges'

/**
 * Three waits allow four completions in all, with up to 50 s of waiting between them.
 */
export const FINALIZE_RETRY_DELAYS_MS = [5 * SECOND, 15 * SECOND, 30 * SECOND]

const MEGABYTE = 1024 * 1024
/**
 * The bound is inclusive: a recording of exactly 5,242,880 bytes still goes in one form.
 */
const LARGEST_FORM_AUDIO_BYTES = 5 * MEGABYTE

/**
 * One signature for both ways of saving lets `saveLiveRecording` choose by size and pass the rest
 * on. Without `endedAt`, no `recordedAt` is sent.
 */
type Save = (
  sessionId: string,
  audio: Blob,
  segments: CloudTranscriptSegment[],
  duration: Seconds,
  filename: string,
  endedAt?: Milliseconds,
) => Promise<FinalizeResult>

interface LiveUpload extends LiveMultipartStart {
  sessionId: string
  audio: Blob
}

/** A small recording goes in one form, a larger one through object storage. */
export const saveLiveRecording: Save = (sessionId, audio, ...rest) =>
  (audio.size <= LARGEST_FORM_AUDIO_BYTES ? finalizeStreamingSession : multipartUploadAudio)(sessionId, audio, ...rest)

/**
 * Makes a single attempt and leaves any repetition to the caller.
 */
export const finalizeStreamingSession: Save = async (sessionId, audio, segments, duration, filename, endedAt) => {
  await assertLiveSessionNotDiscarded(sessionId, 'finalize')
  const form = new FormData()
  form.append('audio', audio, filename)
  form.append('segments', JSON.stringify(segments))
  form.append('duration', String(duration))
  form.append('recordingName', filename)
  if (endedAt) form.append('recordedAt', new Date(endedAt).toISOString())
  await appendLiveUnsentRanges(form, sessionId)

  const { ok, status, text, body } = await postLive(apiPath`/streaming/session/${sessionId}/finalize`, form)
  // Checked ahead of the general failure, so that a discarded session gets its own error instead
  // of a plain `APIError`.
  if (isSessionDiscardedResponse(status, text)) throw await serverRefusedDiscardedSession(sessionId, 'finalize')
  if (!ok) throw new APIError(isNonEmptyText(body?.error) ? body.error : `Finalize failed (${status})`, status)
  const ids = validateFinalizeResponse(body, status)
  // Comes only after the reply has proved to hold both ids. After any earlier failure the ranges
  // are still there for the next attempt.
  await forgetLiveUnsentRanges(sessionId)
  return ids
}

/**
 * Sends all parts, then repeats only the completion. An error from the start or from the first
 * round of parts ends the call at once.
 */
export const multipartUploadAudio: Save = async (sessionId, audio, segments, duration, filename, endedAt) => {
  await assertLiveSessionNotDiscarded(sessionId, 'multipart upload')
  const upload = { sessionId, audio, ...(await startR2Multipart(sessionId, filename)) }
  let parts = await sendAllParts(upload)
  // The count is fixed after the first round, so the cloud can compare it with the parts listed
  // even after `parts` has been refreshed.
  const completion = { uploadId: upload.uploadId, expectedParts: parts.length }
  const liveUnsentRanges = await getLiveUnsentRanges(sessionId)
  const recordedAt = endedAt && new Date(endedAt).toISOString()
  const facts = { segments, duration, recordingName: filename, recordedAt, liveUnsentRanges }

  const complete = async (previousError: unknown) => {
    // Any failure prompts a refresh, not just a 409, though only a 409 names parts to send again.
    // The result is stored in the outer `parts`, so a further retry builds on it.
    if (previousError) parts = await refreshParts(upload, parts, failedPartNumbers(previousError))
    const { body, status } = await postCompletion(sessionId, { ...completion, parts }, facts)
    // Validated inside the retried function, so a success that lacks an id is tried again like a
    // failed request.
    return validateFinalizeResponse(body, status)
  }
  const ids = await withRetries(complete, {
    delaysMs: FINALIZE_RETRY_DELAYS_MS,
    // A refusal that names missed parts can be cured by sending them, so it does not end the
    // retries. Without such parts a final refusal does.
    isFinal: (error) => isFinalRefusal(error) && failedPartNumbers(error).length === 0,
    onRetry(error, retry, delayMs) {
      const which = `${retry}/${FINALIZE_RETRY_DELAYS_MS.length} in ${delayMs} ms`
      console.warn('[Streaming] /multipart/complete retry', which, errorMessage(error))
    },
  })
  await forgetLiveUnsentRanges(sessionId)
  return ids
}

/** Stores the sound without finalizing the session. */
export async function multipartUploadToR2(sessionId: string, audio: Blob, filename: string) {
  await assertLiveSessionNotDiscarded(sessionId, 'R2 multipart upload')
  console.info(`[Streaming] Starting R2-only multipart upload: ${(audio.size / MEGABYTE).toFixed(1)} MB`)
  const upload = { sessionId, audio, ...(await startR2Multipart(sessionId, filename)) }
  const parts = await sendAllParts(upload)
  try {
    return await completeR2Multipart(sessionId, upload.uploadId, parts, parts.length)
  } catch (error) {
    // Only a completion that succeeded without naming a path may fall back. Any other error means
    // that the object may not exist.
    if (!(error instanceof MissingStoragePathError)) throw error
    const { storagePath } = upload
    console.warn(
      `[Streaming] /multipart/complete returned no storagePath; falling back to start-time path: ${storagePath}`,
    )
    return { storagePath }
  }
}

async function sendAllParts(upload: LiveUpload): Promise<LivePart[]> {
  const parts: LivePart[] = []
  const count = countParts(upload.audio.size, upload.partSize)
  // Part numbers start at 1, and each part waits for the one before it. The first failure rejects
  // the whole call.
  for (let partNumber = 1; partNumber <= count; partNumber++) parts.push(await sendPart(upload, partNumber))
  return parts
}

async function sendPart({ sessionId, uploadId, audio, partSize }: LiveUpload, partNumber: number): Promise<LivePart> {
  // With 5 bytes and a part size of 2, part 3 is the short remainder, the single byte at offset 4.
  const bytes = audio.slice(...partRange(partNumber, partSize, audio.size))
  return { partNumber, ...(await uploadR2Part(sessionId, uploadId, partNumber, bytes)) }
}

/** Takes the cloud's word for the parts that it holds, and sends again those that it missed. */
async function refreshParts(upload: LiveUpload, own: LivePart[], failed: number[]): Promise<LivePart[]> {
  // An entry without an ETag is ignored, so it cannot replace a part whose ETag is known.
  const held = (await listMultipartParts(upload.sessionId, upload.uploadId)).filter(({ ETag }) => ETag)
  // Later entries win, so the cloud's ETag replaces the one noted here. If the cloud holds part 1
  // and reports 1 and 2 as failed, only 2 is sent again.
  const parts = new Map([...own, ...held].map((part) => [part.partNumber, part]))
  for (const partNumber of failed) {
    if (!held.some((part) => part.partNumber === partNumber)) parts.set(partNumber, await sendPart(upload, partNumber))
  }
  // The order does not matter here, because `postCompletion` sorts by part number.
  return [...parts.values()]
}

/**
 * Gives numbers only for a 409 whose body has a `results` array, and an empty list for any other
 * error. Results for part 1 with success and part 2 without yield [2].
 */
function failedPartNumbers(error: unknown): number[] {
  const results = error instanceof APIError && error.status === 409 ? error.body?.results : null
  if (!Array.isArray(results)) return []
  return results.filter(({ success }: LivePartResult) => !success).map(({ partNumber }: LivePartResult) => partNumber)
}
