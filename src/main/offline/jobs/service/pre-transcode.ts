import { ProbeCache } from '@main/media/probe'
import { AUDIO_PROBLEMS, recogniseAudioProblem } from '@main/offline/transcribe/audio/problems'
import { TranscodeError, transcodeToWav } from '@main/offline/transcribe/audio/transcode'
import type { ReportProgress } from '@main/offline/transcribe/whisper/progress'
import { prepareWorkingAudio } from '@main/offline/transcribe/whisper/working-audio'
import { createLogger } from '@node/log'
import { readWavLayout, SAMPLE_RATE, wavDuration } from '@node/speech/wav-file'
import { AppError, cancelledError, errorMessage } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'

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
export async function preTranscode(source: SourceAudio, report: ReportProgress): Promise<string> {
  const { audioPath, folder, signal, maxDurationSeconds } = source
  try {
    const seconds = maxDurationSeconds ?? (await durationOfOtherWavFormat(audioPath))
    if (seconds === null)
      return await prepareWorkingAudio(audioPath, folder, signal, { probes: new ProbeCache(), report })
    const onProgress = (done: Seconds) => report(seconds ? done / seconds : 0)
    return await transcodeToWav(audioPath, folder, { signal, maxDurationSeconds, onProgress })
  } catch (cause) {
    if (signal.aborted) throw cancelledError()
    const reason = cause instanceof TranscodeError ? cause.detail.reason : 'unknown'
    log.warn(`pre-transcode failed (reason=${reason}):`, errorMessage(cause))
    throw new AppError('PRE_TRANSCODE_FAILED', explain(cause), { cause })
  }
}

/** Null unless it is a WAV that whisper reads as it is, but the diarizer does not. */
async function durationOfOtherWavFormat(path: string): Promise<Seconds | null> {
  const layout = await readWavLayout(path).catch(() => null)
  return layout && (layout.sampleRate !== SAMPLE_RATE || layout.channels !== 1) ? wavDuration(layout) : null
}

function explain(error: unknown): string {
  if (error instanceof TranscodeError) return error.message
  return AUDIO_PROBLEMS[recogniseAudioProblem(errorMessage(error)) ?? 'CONVERSION_FAILED']
}
