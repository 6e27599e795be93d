/**
 * A page's recorder gets its sound in bursts and stamps each packet with the time at which it came, so they seem to
 * overlap and to leave gaps. Some players make that audible.
 */
import { FfmpegError } from './ffmpeg'

/** For ffmpeg to encode such a sound anew. */
export const ENCODE_EVENLY = ['-af', 'aresample=async=1000']

/** Each packet follows the one before, slowly pulled towards its own time; after a real gap it keeps that. */
export const COPY_EVENLY = [
  '-bsf:a',
  'setts=ts=if(eq(N\\,0)+gt((TS-PREV_OUTPTS-DURATION)*TB\\,0.5)\\,TS\\,' +
    'PREV_OUTPTS+DURATION+(TS-PREV_OUTPTS-DURATION)/200)',
]

/** Gives `copy` the options that even the packets out. An ffmpeg before version 5 lacks the filter, and gets none. */
export async function copyEvenly(copy: (options: string[]) => Promise<void>): Promise<void> {
  await copy(COPY_EVENLY).catch((error: unknown) => {
    if (error instanceof FfmpegError) return copy([])
    throw error
  })
}
