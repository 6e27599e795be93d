/** Work on a whole film that encodes no picture again, so it takes about as long as copying the file. */
import { extname } from 'node:path'
import { AppError } from '@shared/errors'
import type { Seconds } from '@shared/time/durations'
import { runFfmpegToFile } from './ffmpeg-to-file'

/** A recorder's file does not say how long it is or where to seek. Its content stays as it is. */
export function makeSeekable(path: string): Promise<void> {
  return runFfmpegToFile({
    buildArgs: (partPath) => ['-y', '-i', path, '-map', '0', '-c', 'copy', ...formatArgs(path), partPath],
    outputPath: path,
    durationSec: null,
    emptyMessage: 'The recording is empty.',
  })
}

/** The copy begins with the last key frame before `start`. */
export async function trimVideo(
  inputPath: string,
  outputPath: string,
  { start, end }: { start: Seconds; end: Seconds },
  onProgress: (percent: number) => void,
): Promise<void> {
  if (!(end > start)) throw new AppError('BAD_INPUT', 'Invalid trim range')
  const range = ['-ss', start.toFixed(3), '-t', (end - start).toFixed(3)]
  const copy = ['-map', '0', '-c', 'copy', '-avoid_negative_ts', 'make_zero']
  await runFfmpegToFile({
    buildArgs: (partPath) => ['-y', ...range, '-i', inputPath, ...copy, ...formatArgs(outputPath), partPath],
    outputPath,
    durationSec: end - start,
    onProgress,
    emptyMessage: 'The chosen part of the recording is empty.',
  })
}

/** Rejects when the film has no sound. */
export function writeSoundAsWebm(filmPath: string, outputPath: string): Promise<void> {
  const codec = isMp4(filmPath) ? 'libopus' : 'copy'
  return runFfmpegToFile({
    buildArgs: (partPath) => ['-y', '-i', filmPath, '-vn', '-map', '0:a:0', '-c:a', codec, '-f', 'webm', partPath],
    outputPath,
    durationSec: null,
    emptyMessage: 'The recording has no sound.',
  })
}

/** ffmpeg writes to a name that does not tell the format. */
export function formatArgs(path: string): string[] {
  return isMp4(path) ? ['-movflags', '+faststart', '-f', 'mp4'] : ['-f', 'webm']
}

export function isMp4(path: string): boolean {
  return extname(path).toLowerCase() === '.mp4'
}
