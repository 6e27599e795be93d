/** Work on a whole film that encodes no picture again, so it takes about as long as copying the file. */
import { extname } from 'node:path'
import { copyEvenly } from '@node/processes/even-sound'
import type { Seconds } from '@shared/time/durations'
import { runFfmpegToFile } from './ffmpeg-to-file'

const FORMATS: Record<string, string> = {
  '.webm': 'webm',
  '.mkv': 'matroska',
  '.mp4': 'mp4',
  '.m4v': 'mp4',
  '.m4a': 'ipod',
  '.mov': 'mov',
  '.mp3': 'mp3',
  '.wav': 'wav',
  '.ogg': 'ogg',
  '.opus': 'ogg',
  '.flac': 'flac',
  '.aac': 'adts',
}
/** Players need it at the beginning. */
const WITH_INDEX = ['mp4', 'ipod', 'mov']

/**
 * A recorder's file does not say how long it is or where to seek. Its content stays as it is; the picture can be shown
 * later, to be in step with the sound.
 */
export function makeSeekable(path: string, videoDelay: Seconds = 0): Promise<void> {
  const picture = ['-itsoffset', videoDelay.toFixed(3), '-i', path]
  const streams = ['-map', '0:v?', '-map', '1:a?', '-c', 'copy']
  return copyEvenly((options) =>
    runFfmpegToFile({
      buildArgs: (partPath) => ['-y', ...picture, '-i', path, ...streams, ...options, ...formatArgs(path), partPath],
      outputPath: path,
      durationSec: null,
      emptyMessage: 'The recording is empty.',
    }),
  )
}

/** Makes one film of several by the same encoder. The list is an ffconcat file, and they lie beside it. */
export function joinFilms(listPath: string, outputPath: string): Promise<void> {
  return runFfmpegToFile({
    buildArgs: (partPath) => [
      ...['-y', '-f', 'concat', '-i', listPath, '-c', 'copy', ...formatArgs(outputPath), partPath],
    ],
    outputPath,
    durationSec: null,
    emptyMessage: 'The recording is empty.',
  })
}

/** A file as a line of such a list. */
export function concatLine(path: string): string {
  return `file '${path.replaceAll("'", "'\\''")}'`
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
export function formatArgs(path: string, hasVideo = true): string[] {
  const format = formatOf(path, hasVideo)
  return [...(WITH_INDEX.includes(format) ? ['-movflags', '+faststart'] : []), '-f', format]
}

/** The container of a file by its name, as ffmpeg calls it. */
export function formatOf(path: string, hasVideo: boolean): string {
  return FORMATS[extname(path).toLowerCase()] ?? (hasVideo ? 'mp4' : 'matroska')
}

export function isMp4(path: string): boolean {
  return extname(path).toLowerCase() === '.mp4'
}
