/*
 * Runs ffmpeg from the path that is resolved anew at each call.
 */
import { type FfmpegOptions, runFfmpegAt } from '@node/processes/ffmpeg'
import { resolveFfmpegPath } from './ffmpeg-path'

/** `runFfmpegAt` with the application's ffmpeg. */
export function runFfmpeg(args: string[], options: FfmpegOptions): Promise<void> {
  return runFfmpegAt(resolveFfmpegPath(), args, options)
}
