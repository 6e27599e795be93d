/** What the service is asked about a recording's copy. Each request goes out as the recording's owner or not at all. */
import type { CloudImproveCode } from '@bridge/namespaces/offline/cloud-improve'
import { CloudError, type CloudRequest, requestCloud } from '@main/cloud/client'
import { isSignedOut } from '@main/session'
import type { TranscriptDetail, TranscriptReply, TranscriptVersion } from '@shared/cloud/transcripts'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { ImprovableRecording } from './recording'
import { ImproveStop } from './stop'

const API = '/api/v1/protected'

/**
 * A code that is not listed here becomes NOT_AVAILABLE in codeFromServer. The two that map to
 * NO_AUDIO matter most: the runner takes that code as a reason to send the sound, not as the end
 * of the run.
 */
const CODES: Partial<Record<string, CloudImproveCode>> = {
  ALREADY_RETRANSCRIBED: 'BUSY',
  NOT_COMPLETED: 'BUSY',
  TRANSCRIPT_ONLY: 'NO_AUDIO',
  AUDIO_UNAVAILABLE: 'NO_AUDIO',
  PRIVATE: 'PRIVATE',
  NO_TRANSCRIPT: 'NO_TRANSCRIPT',
  MEDIA_NOT_FOUND: 'NOT_FOUND',
  FORBIDDEN: 'NOT_FOUND',
}

type Owned = Pick<ImprovableRecording, 'userId' | 'cloudTranscriptId'>

function codeFromServer(code: string | undefined): CloudImproveCode {
  return CODES[code ?? ''] ?? 'NOT_AVAILABLE'
}

/**
 * The reply's shape is only asserted, not checked, and a failure comes through as requestCloud
 * threw it. findMediaId turns both into answers the runner can use.
 */
export function readCopy(recording: Owned, transcriptId: string, signal?: AbortSignal): Promise<TranscriptDetail> {
  const path = `${API}/transcripts/${encodeURIComponent(transcriptId)}` as const
  return requestCloud(path, { owner: recording.userId, signal }).then((reply) => (reply as TranscriptReply).transcript)
}

/** The medium to transcribe again. Null when the cloud has no copy of the recording, or one without a medium. */
export async function findMediaId(recording: Owned, signal?: AbortSignal): Promise<string | null> {
  const { cloudTranscriptId: id } = recording
  if (!id) return null
  try {
    const copy: unknown = await readCopy(recording, id, signal)
    return isRecord(copy) && isNonEmptyText(copy.mediaId) ? copy.mediaId : null
  } catch (error) {
    // Status 0 counts as no answer at all and ends as OFFLINE. A real status goes on to the lines
    // below.
    if (!(error instanceof CloudError) || error.status === 0) throw unreachable(error)
    // A copy that is gone counts like one that never was, so the caller falls back on the sound on
    // this computer.
    if (error.status === 404) return null
    throw new ImproveStop('NOT_AVAILABLE', `Reading the cloud copy returned ${error.status}`)
  }
}

export async function askForQuote(recording: Owned, mediaId: string): Promise<number> {
  const reply = await askAboutMedia(recording, mediaId, '/retranscribe-full/quote')
  if (!isRecord(reply) || typeof reply.minutes !== 'number') {
    throw new ImproveStop('NOT_AVAILABLE', 'The cloud did not say how long it takes')
  }
  return reply.minutes
}

export async function askForRun(recording: Owned, mediaId: string, signal: AbortSignal): Promise<void> {
  const reply = await askAboutMedia(recording, mediaId, '/retranscribe-full', { method: 'POST', body: {}, signal })
  // Without this confirmation the runner must not note the run as taken, or it would wait for a
  // run that may not exist.
  if (!isRecord(reply) || reply.success !== true) {
    throw new ImproveStop('CLOUD_FAILED', 'The cloud did not confirm the run')
  }
}

export async function showCloudVersion(recording: Owned, mediaId: string, to: TranscriptVersion): Promise<void> {
  await askAboutMedia(recording, mediaId, '/transcript-version', { method: 'POST', body: { to } })
}

async function askAboutMedia(recording: Owned, mediaId: string, below: `/${string}`, request: CloudRequest = {}) {
  try {
    const path = `${API}/media/${encodeURIComponent(mediaId)}${below}` as const
    // The owner is spread in last, so nothing in the request can replace it.
    return await requestCloud(path, { ...request, owner: recording.userId })
  } catch (error) {
    if (!(error instanceof CloudError) || error.status === 0) throw unreachable(error)
    throw new ImproveStop(codeFromServer(error.code), error.message || `The cloud refused the run (${error.status})`)
  }
}

/**
 * Returns the error for the caller to throw. A failure that is neither the cloud's nor a sign-out,
 * such as an abort, stays as it is, so that the runner does not mistake it for being offline.
 */
function unreachable(error: unknown): unknown {
  return error instanceof CloudError || isSignedOut(error) ? new ImproveStop('OFFLINE', errorMessage(error)) : error
}
