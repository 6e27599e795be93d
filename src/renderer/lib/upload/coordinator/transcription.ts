/** Has the cloud transcribe a recording whose files it holds. */
import { forgetScreenStartLanguage, screenStartLanguageFor } from '@renderer/lib/recording/screen-start-choices'
import {
  ALREADY_TRANSCRIBING,
  AUDIO_EXTRACTION_IN_PROGRESS,
  DUAL_TRACK_VIDEO_LEG,
  FILE_PROCESSING_FAILED,
  LINKED_MEDIA_NOT_ELIGIBLE,
  type TranscriptionRequest,
} from '@shared/cloud/transcription'
import { isNonEmptyText } from '@shared/json'
import { delay } from '@shared/time/delay'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { UploadQueueItem } from '../queue-item'
import { type Caller, startTranscription } from '../requests'

type TranscribeFailure = 'video-leg' | 'in-progress' | 'extracting' | 'source-failed' | 'transient' | 'permanent'

/** The waits before each repeated start. */
const WAITS_MS: Partial<Record<TranscribeFailure, Milliseconds[]>> = {
  transient: [2 * SECOND, 5 * SECOND],
  extracting: [15 * SECOND, 45 * SECOND],
}

/** Transcribes the sound and links it to its picture. The picture alone only when the cloud has no usable sound. */
export async function triggerTranscription(
  { sessionId }: Pick<UploadQueueItem, 'sessionId'>,
  videoMediaId: string,
  audioMediaId: string | null,
  caller: Caller = {},
): Promise<void> {
  const language = screenStartLanguageFor(sessionId) ?? undefined
  const start = (request: TranscriptionRequest) => startWithRetries({ ...request, language }, caller)
  const startVideo = () => start({ mediaId: videoMediaId })
  const startAudio = (mediaId: string) => start({ mediaId, linkedMediaId: videoMediaId })

  async function startOther(error: unknown): Promise<unknown> {
    const failure = classifyTranscribeFailure(error)
    if (failure === 'source-failed' && audioMediaId) return startVideo()
    const named = bodyOf(error).audioMediaId
    if (failure === 'video-leg' && !audioMediaId && isNonEmptyText(named)) return startAudio(named)
    throw error
  }

  try {
    await (audioMediaId ? startAudio(audioMediaId) : startVideo()).catch(startOther)
  } catch (error) {
    // The answer to an earlier start was lost. Anything but done would have the recording sent and transcribed twice.
    if (classifyTranscribeFailure(error) !== 'in-progress') throw error
  }
  forgetScreenStartLanguage(sessionId)
}

/** Starts a transcription, unless an earlier start whose answer was lost has done so. */
export async function ensureTranscribing(request: TranscriptionRequest, caller: Caller = {}): Promise<void> {
  await startWithRetries(request, caller).catch((error: unknown) => {
    if (classifyTranscribeFailure(error) !== 'in-progress') throw error
  })
}

function classifyTranscribeFailure(error: unknown): TranscribeFailure {
  const { status, code, message } = (error ?? {}) as { status?: number; code?: string; message?: string }
  const { reason, ...body } = bodyOf(error)
  const names = [code, body.code, body.error ?? message]
  if (names.includes(DUAL_TRACK_VIDEO_LEG)) return 'video-leg'
  if (names.includes(ALREADY_TRANSCRIBING)) return 'in-progress'
  if (names.includes(LINKED_MEDIA_NOT_ELIGIBLE) && (reason === 'already_completed' || reason === 'already_billed')) {
    return 'in-progress'
  }
  if (names.includes(AUDIO_EXTRACTION_IN_PROGRESS)) return 'extracting'
  if (status === 400 && names.includes(FILE_PROCESSING_FAILED)) return 'source-failed'
  return !status || status === 408 || status === 429 || status >= 500 ? 'transient' : 'permanent'
}

async function startWithRetries(request: TranscriptionRequest, caller: Caller): Promise<unknown> {
  for (let starts = 0; ; starts++) {
    try {
      return await startTranscription(request, caller)
    } catch (error) {
      const waitMs = WAITS_MS[classifyTranscribeFailure(error)]?.[starts]
      if (waitMs === undefined || caller.signal?.aborted) throw error
      await delay(waitMs, caller.signal)
      caller.signal?.throwIfAborted()
    }
  }
}

function bodyOf(error: unknown): Record<string, unknown> {
  return (error as { body?: Record<string, unknown> } | null | undefined)?.body ?? {}
}
