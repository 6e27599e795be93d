/** Joins the picture and the sound of a recording that were recorded as two files. */
import type { Seconds } from '@shared/time/durations'
import { measureDuration } from './duration'
import { runFfmpegToFile } from './ffmpeg-to-file'
import { formatArgs, isMp4 } from './film'

const MAX_VIDEO_DELAY: Seconds = 0.5
const AUDIO_SEEK_MIN_SEC: Seconds = 0.02
/** Sound that ends this much earlier has died, and must not take the rest of the picture with it. */
const LOST_SOUND: Seconds = 2

export interface JoinedMedia {
  videoPath: string
  audioPath: string
  outputPath: string
  /** The picture is shown this much later: an echo canceller had delayed the sound. */
  videoDelaySec?: Seconds | null
  /** The sound began this much before the picture. */
  audioSeekSec?: Seconds | null
}

/** Null for anything that is no likely delay. */
export function normaliseVideoDelaySec(value: unknown): Seconds | null {
  return typeof value === 'number' && value > 0 && value <= MAX_VIDEO_DELAY ? value : null
}

export async function joinVideoAndAudio(media: JoinedMedia): Promise<void> {
  const [videoSec, audioSec] = await Promise.all([media.videoPath, media.audioPath].map(measureDuration))
  const isSoundLost = (audioSec ?? 0) < (videoSec ?? 0) - LOST_SOUND
  await runFfmpegToFile({
    buildArgs: (partPath) => buildMuxArgs(media, partPath, isSoundLost),
    outputPath: media.outputPath,
    durationSec: null,
    emptyMessage: 'The recording is empty.',
  })
}

export function buildMuxArgs(media: JoinedMedia, partPath: string, isSoundLost: boolean): string[] {
  const delay = normaliseVideoDelaySec(media.videoDelaySec)
  const seek = media.audioSeekSec ?? 0
  return [
    '-y',
    ...(delay ? ['-itsoffset', delay.toFixed(3)] : []),
    ...['-i', media.videoPath],
    ...(seek > AUDIO_SEEK_MIN_SEC ? ['-ss', seek.toFixed(3)] : []),
    ...['-i', media.audioPath, '-map', '0:v:0', '-map', '1:a:0', '-c:v', 'copy'],
    ...(isMp4(media.outputPath) ? ['-c:a', 'aac', '-b:a', '128k'] : ['-c:a', 'copy']),
    ...(isSoundLost ? [] : ['-shortest']),
    ...formatArgs(media.outputPath),
    partPath,
  ]
}
