/** Joins the picture and the sound of a recording that were recorded as two files. */
import { FfmpegError } from '@node/processes/ffmpeg'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { measureDuration } from './duration'
import { runFfmpegToFile } from './ffmpeg-to-file'
import { formatArgs, isMp4 } from './film'

const MAX_VIDEO_DELAY: Seconds = 0.5
const AUDIO_SEEK_MIN_SEC: Seconds = 0.02
/** When one of them ends this much earlier, it broke off, and must not take the rest of the other with it. */
const BROKEN_OFF: Seconds = 2

/** How the two files lie to each other in time. */
export interface Lag {
  /** The picture is shown this much later, since an echo canceller has delayed the sound. */
  videoDelaySec?: Seconds | null
  /** The picture began this much after the sound, or earlier: a busy computer notices it only seconds later. */
  videoLagSec?: Seconds | null
  /** The sound began this much before the picture. */
  audioSeekSec?: Seconds | null
}

interface JoinedMedia extends Lag {
  videoPath: string
  audioPath: string
  outputPath: string
}

export class MuxError extends AppError {
  constructor(
    readonly detail: {
      reason: string
      exitCode: number | null
      signal: string | null
      elapsedMs: Milliseconds
      stderrTail: string
      killed: boolean
    },
    cause: unknown,
  ) {
    super('MUX_FAILED', `Picture and sound could not be joined: ${errorMessage(cause)}`, { cause })
  }
}

/** Whether the sound broke off before the picture did. */
export function endsEarly(soundLength: Seconds, pictureLength: Seconds): boolean {
  return soundLength < pictureLength - BROKEN_OFF
}

/** Null for what is no likely delay. */
export function normaliseVideoDelaySec(value: unknown): Seconds | null {
  return typeof value === 'number' && value > 0 && value <= MAX_VIDEO_DELAY ? value : null
}

/** Copies the picture as it is. Rejects with a `MuxError`, unless the application quits. */
export async function joinVideoAndAudio(media: JoinedMedia): Promise<void> {
  const startedAt = performance.now()
  try {
    const pictureLength = await measureDuration(media.videoPath)
    const soundEnd = (await measureDuration(media.audioPath)) - (media.audioSeekSec ?? 0)
    const offset = pictureOffset(media, soundEnd - pictureLength)
    const isWhole = Math.abs(pictureLength + offset - soundEnd) < BROKEN_OFF
    await runFfmpegToFile({
      buildArgs: (partPath) => buildMuxArgs(media, partPath, offset, isWhole),
      outputPath: media.outputPath,
      durationSec: null,
      emptyMessage: 'Neither file holds anything.',
    })
  } catch (error) {
    if (errorCode(error) === 'CANCELLED') throw error
    throw toMuxError(error, performance.now() - startedAt)
  }
}

/**
 * Both stop at the same moment, so a picture that would outlast the sound began earlier than was noticed. When it is much
 * longer than the sound, that has broken off and says nothing of the beginning.
 */
function pictureOffset({ videoDelaySec, videoLagSec }: Lag, latestLag: Seconds): Seconds {
  const noticed = videoLagSec ?? 0
  const lag = latestLag < -BROKEN_OFF ? noticed : Math.max(0, Math.min(noticed, latestLag))
  return (normaliseVideoDelaySec(videoDelaySec) ?? 0) + lag
}

function buildMuxArgs(media: JoinedMedia, partPath: string, offset: Seconds, isWhole: boolean): string[] {
  const seek = media.audioSeekSec ?? 0
  return [
    '-y',
    ...(offset > 0 ? ['-itsoffset', offset.toFixed(3)] : []),
    ...['-i', media.videoPath],
    ...(seek > AUDIO_SEEK_MIN_SEC ? ['-ss', seek.toFixed(3)] : []),
    ...['-i', media.audioPath, '-map', '0:v:0', '-map', '1:a:0', '-c:v', 'copy'],
    ...(isMp4(media.outputPath) ? ['-c:a', 'aac', '-b:a', '128k'] : ['-c:a', 'copy']),
    ...(isWhole ? ['-shortest'] : []),
    ...formatArgs(media.outputPath),
    partPath,
  ]
}

function toMuxError(error: unknown, elapsedMs: Milliseconds): MuxError {
  const isStalled = errorCode(error) === 'STALLED'
  const { exitCode = null, stderrTail = '' } = error instanceof FfmpegError ? error : {}
  const reason = isStalled ? 'stalled' : (errorCode(error) ?? 'failed')
  const signal = isStalled ? 'SIGKILL' : null
  return new MuxError({ reason, exitCode, signal, elapsedMs, stderrTail, killed: isStalled }, error)
}
