import { AUDIO_PROBLEMS, recogniseAudioProblem } from '@main/offline/transcribe/audio/problems'
import { TranscodeError, transcodeToWav } from '@main/offline/transcribe/audio/transcode'
import { readWavLayout, SAMPLE_RATE } from '@main/offline/transcribe/audio/wav-file'
import { prepareWorkingAudio } from '@main/offline/transcribe/whisper/working-audio'
import { createLogger } from '@node/log'
import { AppError, errorMessage } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import { cancelledError } from '../queue/job'

const log = createLogger('hub-transcribe')

export interface SourceAudio {
  audioPath: string
  /** Takes only the beginning. */
  maxDurationSeconds?: Seconds
  /** A temporary folder for the working copy of the sound. The caller deletes it. */
  folder: string
  signal: AbortSignal
}

/**
 * Returns a 16 kHz mono WAV in `folder`. Both engines read this one copy, so the work no longer needs the person's file,
 * which may be removed at any time.
 */
export async function preTranscode({ audioPath, folder, signal, maxDurationSeconds }: SourceAudio): Promise<string> {
  try {
    if (maxDurationSeconds || (await isWavOfOtherFormat(audioPath))) {
      return await transcodeToWav(audioPath, folder, { signal, maxDurationSeconds })
    }
    return await prepareWorkingAudio(audioPath, folder, signal)
  } catch (cause) {
    if (signal.aborted) throw cancelledError()
    const reason = cause instanceof TranscodeError ? cause.detail.reason : 'unknown'
    log.warn(`pre-transcode failed (reason=${reason}):`, errorMessage(cause))
    throw new AppError('PRE_TRANSCODE_FAILED', explain(cause), { cause })
  }
}

/** Whisper reads such a file as it is, but the diarizer does not. */
async function isWavOfOtherFormat(path: string): Promise<boolean> {
  const layout = await readWavLayout(path).catch(() => null)
  return layout !== null && (layout.sampleRate !== SAMPLE_RATE || layout.channels !== 1)
}

function explain(error: unknown): string {
  if (error instanceof TranscodeError) return error.message
  return AUDIO_PROBLEMS[recogniseAudioProblem(errorMessage(error)) ?? 'CONVERSION_FAILED']
}
