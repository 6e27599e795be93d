/** The first phase of a cloud meeting's save: find its sound, store it, and finalize. */
import type { IncrementalUploadState, SaveQueueRow } from '@bridge/namespaces/save-queue'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { markSessionTranscriptOnly } from '@renderer/lib/recovery/transcript-only'
import { captureAudioRecoveryFault } from '@renderer/lib/reports/recording'
import { useSignOutPostponed } from '@renderer/lib/session/force-sign-out'
import { readStoredSession } from '@renderer/lib/session/stored-session'
import { assertLiveSessionNotDiscarded } from '@renderer/lib/upload/discard-guard'
import { IncrementalUploader } from '@renderer/lib/upload/incremental-uploader'
import { multipartUploadToR2 } from '@renderer/lib/upload/live-upload'
import type { MeetingStoredReply } from '@shared/cloud/meetings'
import { errorCode } from '@shared/errors'
import { delay } from '@shared/time/delay'
import { SECOND } from '@shared/time/durations'
import { withRetries } from '@shared/upload/retry'
import { askAboutAudio } from './audio-questions'
import { audioFileNameOf, type FinalizeSound, finalizeMeeting, isRetryableError } from './finalize'
import { type FoundAudio, findAudio } from './find-audio'
import { isEmptyMeetingShell, recoveryKeyOf, type SavePipelineInput } from './input'
import { LOG_TAG } from './log'
import { AUDIO_DEMOTED_DISCARD, AUDIO_DEMOTED_TIMEOUT, EMPTY_SHELL_ERROR } from './outcome'
import { updateRow } from './rows'
import type { SaveContext, SavedRecording } from './saved-recording'

const FINALIZE_BACKOFF_MS = [2 * SECOND, 8 * SECOND]
const RECONNECT_MS = 5 * SECOND

/** `upload` is what went up while the meeting was recorded. Null when it is saved without sound. */
type Sound = FoundAudio | { layer: 'uploaded_parts'; upload: IncrementalUploadState } | null

export async function saveToCloud(
  context: SaveContext,
  row: SaveQueueRow,
): Promise<SavedRecording | MeetingStoredReply> {
  const { input, emit, signal } = context
  await assertLiveSessionNotDiscarded(input.streamingSessionId, 'meeting save')
  const sound = await findSoundOrAsk(context, row)
  if (!sound) markSessionTranscriptOnly(recoveryKeyOf(input))

  let stored: FinalizeSound = null
  let attempt = 1
  const send = async () => {
    stored ??= await storeSound(input, sound)
    signal.throwIfAborted()
    return finalizeMeeting(input, stored)
  }
  const onOffline = () => {
    const nextAttemptAt = Date.now() + RECONNECT_MS
    emit({ type: 'upload-retry', attempt, nextAttemptAt, statusCode: null, isOffline: true })
  }
  const reply = await withRetries(() => onceConnected(send, signal, onOffline), {
    signal,
    delaysMs: FINALIZE_BACKOFF_MS,
    isFinal: (error) => !isRetryableError(error).retryable,
    onRetry(error, failed, delayMs) {
      void updateRow(row.id, { retry_count: failed }).catch(logFailure(`${LOG_TAG} could not count the attempt:`))
      const { statusCode } = isRetryableError(error)
      emit({ type: 'upload-retry', attempt: failed, nextAttemptAt: Date.now() + delayMs, statusCode })
      attempt = failed + 1
    },
  })
  return 'storedOnly' in reply ? reply : { ...reply, isFromWav: sound?.layer === 'disk_wav_probe' }
}

/** A request that finds no connection is repeated until there is one. Attempts are for what the service refuses. */
export async function onceConnected<Reply>(
  request: () => Promise<Reply>,
  signal: AbortSignal,
  onOffline?: () => void,
): Promise<Reply> {
  for (let isRepeated = false; ; isRepeated = true) {
    try {
      return await request()
    } catch (error) {
      if (!(await isOffline(error))) throw error
      if (!isRepeated) onOffline?.()
      await delay(RECONNECT_MS, signal)
      signal.throwIfAborted()
    }
  }
}

/** Without a connection the sign-in cannot be renewed either, and is kept. A refused one is kept for this save alone. */
export async function isOffline(error: unknown): Promise<boolean> {
  const code = errorCode(error)
  if (code !== 'AUTH_REQUIRED') return code === 'NETWORK_ERROR'
  return !useSignOutPostponed.getState() && (await readStoredSession()) !== null
}

/** Throws the row's error text when the save ends here. */
async function findSoundOrAsk({ input, emit, signal }: SaveContext, row: SaveQueueRow): Promise<Sound> {
  if (input.hasOnlyNotes) return null
  for (let isRepeated = false; ; isRepeated = true) {
    const { audio, hasFault } = await findAudio(input, row.backup_id)
    if (audio) return audio
    // The parts lack the meeting's end, so they serve only when it is certain that no whole copy is left.
    const upload = !hasFault && (await readUploadedParts(row))
    if (upload) return { layer: 'uploaded_parts', upload }
    if (isEmptyMeetingShell(input)) throw new Error(EMPTY_SHELL_ERROR)
    const hasNoWords = input.transcriptTurns.length === 0
    if (!hasFault && hasNoWords && (await hasEndedBeforeSound(row.id))) return null

    const reason = hasFault ? 'lookup_failed' : 'no_blob'
    if (hasFault) {
      captureAudioRecoveryFault('demotion offered on an INCOMPLETE backup scan', 'backup-lookup', { sessionId: row.id })
    }
    signal.throwIfAborted()
    const answer = askAboutAudio({ sessionId: row.id, title: input.title, reason, isRepeated }, signal)
    emit({ type: 'audio-demoted', reason })
    const decision = await answer
    if (!decision) throw new Error(AUDIO_DEMOTED_TIMEOUT)
    if (decision.choice === 'discard') throw new Error(AUDIO_DEMOTED_DISCARD)
    emit({ type: 'upload-start' })
    if (decision.choice === 'transcript_only') return null
  }
}

/** After a restart, only the meeting's row still tells that it was stopped while it connected. */
async function hasEndedBeforeSound(meetingSessionId: string): Promise<boolean> {
  const meetings = await desktop.meetingSessions.list().catch(logFailure(`${LOG_TAG} could not read the meetings:`))
  const meeting = meetings?.find(({ id }) => id === meetingSessionId)
  return meeting?.recording_session_id === null
}

async function readUploadedParts({ id }: SaveQueueRow): Promise<IncrementalUploadState | null> {
  const reply = await desktop.saveQueue.getIncrementalState(id)
  return reply.success && reply.state?.parts.length ? reply.state : null
}

async function storeSound({ streamingSessionId }: SavePipelineInput, sound: Sound): Promise<FinalizeSound> {
  if (!sound) return null
  if (sound.layer === 'uploaded_parts') {
    const uploader = new IncrementalUploader(streamingSessionId ?? '', 'meeting.webm')
    uploader.resumeFromPersistedState(sound.upload)
    return { storagePath: await uploader.finish() }
  }
  if (!streamingSessionId) return { blob: sound.blob }
  const storagePath = await finishRunningUpload(streamingSessionId)
  return storagePath
    ? { storagePath }
    : multipartUploadToR2(streamingSessionId, sound.blob, audioFileNameOf(sound.blob))
}

/** Null when no upload ran beside the recording, as for a short one, or when it broke. */
async function finishRunningUpload(streamingSessionId: string): Promise<string | null> {
  const uploader = recordingManager.getIncrementalUploader(streamingSessionId)
  if (!uploader || uploader.getState() === 'failed') return null
  if (uploader.getState() !== 'idle') return uploader.finish().catch(logFailure(`${LOG_TAG} sending it all again:`))
  uploader.abort('the recording is uploaded in one go')
  return null
}
