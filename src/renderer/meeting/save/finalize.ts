/** The request that makes a meeting a recording in the cloud. The service answers a repeated one with the same ids. */
import { APIError, fetchWithAuth, readJson, withReadLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import { statusOf } from '@renderer/lib/errors/friendly'
import { jsonWithPictures } from '@renderer/lib/transcript/notes-body'
import { validateFinalizeResponse } from '@renderer/lib/upload/finalize-reply'
import { appendLiveUnsentRanges } from '@renderer/lib/upload/unsent-ranges'
import {
  FINALIZE_RACE_IN_PROGRESS,
  type FinalizedMeeting,
  type MeetingSavedReply,
  type MeetingStoredReply,
} from '@shared/cloud/meetings'
import { MINUTE } from '@shared/time/durations'
import type { SavePipelineInput } from './input'
import type { SavedRecording } from './saved-recording'
import { liveSpeakerMapForSave } from './speakers'

const FINALIZE_LIMIT_MS = 5 * MINUTE
/**
 * Timeouts, throttling and passing server faults. A 400 or 403 is not listed, as the same request
 * would be refused again.
 */
const RETRYABLE_STATUSES = [408, 425, 429, 500, 502, 503, 504]

/** Null for a save of the transcript alone. */
export type FinalizeSound = { storagePath: string } | { blob: Blob } | null

export async function finalizeMeeting(
  input: SavePipelineInput,
  sound: FinalizeSound,
): Promise<SavedRecording | MeetingStoredReply> {
  // Large pictures in the notes take a while, which is no fault of the service.
  const body = await formOf(input, sound)
  const post = async (signal: AbortSignal) => {
    const request = { method: 'POST', body, signal }
    return readJson<MeetingSavedReply | MeetingStoredReply>(
      await fetchWithAuth(apiPath`/meetings/finalizeMeetingNotes`, request),
    )
  }
  // The form is built once, before this limit starts to run.
  const reply = await withReadLimit(post, FINALIZE_LIMIT_MS, 'The request timed out.')
  // A `storedOnly` reply goes back as it came, without the check for ids that a finished recording
  // has to pass.
  if ('storedOnly' in reply) return reply
  const ids = validateFinalizeResponse({ ...reply }, 200)
  // A save without sound reports false whatever the reply says. With sound, only an explicit false
  // counts, so a reply that lacks the field gives true.
  return { ...ids, hasAudio: sound !== null && reply.hasAudio !== false }
}

export function isRetryableError(error: unknown): { retryable: boolean; statusCode: number | null } {
  // No status, or 0, becomes null and counts as retryable: the request may never have arrived. So
  // a 503 gives true, a 400 gives false, and a dropped connection gives true with null.
  const statusCode = statusOf(error) || null
  // A 200 that cannot be read comes from a network that wants a sign-in first.
  const isUnreadable = error instanceof APIError && error.code === 'BAD_REPLY'
  // While the other save is still running, a later try can get its result; once it has failed,
  // waiting for it is pointless.
  const isRacing = isFinalizeRace(error) && !hasWinnerFailed(error)
  return { retryable: !statusCode || RETRYABLE_STATUSES.includes(statusCode) || isUnreadable || isRacing, statusCode }
}

/** Another save of the same meeting came first, and failed. */
export function hasWinnerFailed(error: unknown): boolean {
  return isFinalizeRace(error) && error.body?.winnerFailed === true
}

/**
 * Only the exact type `audio/wav` gives a WAV name; `audio/webm;codecs=opus` or an empty type
 * gives `meeting.webm`.
 */
export function audioFileNameOf({ type }: Blob): string {
  return type === 'audio/wav' ? 'meeting.wav' : 'meeting.webm'
}

/**
 * Both status and code must match, so a 409 for another reason is not retried as a race.
 */
function isFinalizeRace(error: unknown): error is APIError {
  return error instanceof APIError && error.status === 409 && error.code === FINALIZE_RACE_IN_PROGRESS
}

async function formOf(input: SavePipelineInput, sound: FinalizeSound): Promise<FormData> {
  const { meetingSessionId, streamingSessionId, title, attendees, templateId, projectId } = input
  const { turns, ...names } = liveSpeakerMapForSave(input)
  // Times stay in milliseconds under their new names: a turn from 1500 to 4200 is sent as `start`
  // 1500 and `end` 4200. Without `endedAt`, `recordedAt` is left undefined.
  const meeting: FinalizedMeeting = {
    meetingSessionId,
    title,
    attendees,
    templateId,
    projectId,
    notes: input.notes,
    recordedAt: input.endedAt && new Date(input.endedAt).toISOString(),
    segments: turns.map(({ startMs, endMs, text, speaker }) => ({ start: startMs, end: endMs, text, speaker })),
    ...names,
  }
  const form = new FormData()
  form.append('meeting', await jsonWithPictures(meeting))
  // Unsent ranges belong to a streaming session, so a meeting without one sends neither field.
  if (streamingSessionId) {
    form.append('sessionId', streamingSessionId)
    await appendLiveUnsentRanges(form, streamingSessionId)
  }
  // The sound travels either as bytes or as the path of an earlier upload. Null adds neither, and
  // has to be ruled out first because `in` throws on null.
  if (sound && 'blob' in sound) form.append('audio', sound.blob, audioFileNameOf(sound.blob))
  else if (sound) form.append('storagePath', sound.storagePath)
  return form
}
