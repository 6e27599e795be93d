/**
 * A page's recorder gets its sound in bursts and stamps each packet with the time at which it came, so they seem to
 * overlap and to leave gaps. Some players make that audible.
 */
import { FfmpegError } from './ffmpeg'

/** For ffmpeg to encode such a sound anew. */
export const ENCODE_EVENLY = ['-af', 'aresample=async=1000']

const LATENESS = 'TS-PREV_OUTPTS-DURATION'

const COMES_ALONE = 'gte(NEXT_PTS-TS,DURATION)'

/** For a packet that follows the one before. Variable 0 is the average lateness, 1 the correction. */
const NEXT_TIME = [
  // One that has waited says nothing of how late the others are.
  `if(${COMES_ALONE}+lt((${LATENESS})*TB,0.1),st(0,ld(0)+(${LATENESS}-ld(0))/32))`,
  'st(1,gt(abs(ld(0))*TB,0.01)*clip(ld(0),-0.001/TB,0.001/TB))',
  'st(0,ld(0)-ld(1))',
  'PREV_OUTPTS+DURATION+ld(1)',
].join(';')

/**
 * Sound that waited while the page stood still is late too, but no gap: its packets come all at once, maybe with a short
 * pause among them. Variable 2 is the average time between packets.
 */
const FOLLOWS_GAP = `${COMES_ALONE}*gt(st(2,ld(2)+(min(TS-PREV_INPTS,2*DURATION)-ld(2))/8),0.7*DURATION)`

/**
 * Each packet follows the one before. A pause leaves them some hundredths of a second early or late, which is made up
 * for by a millisecond per packet, since times are stored in whole ones. After a real gap a packet keeps its own time.
 */
export const COPY_EVENLY = [
  '-bsf:a',
  `setts=ts=if(eq(N,0)+gt((${LATENESS})*TB,0.5)*${FOLLOWS_GAP},st(0,0);TS,${NEXT_TIME})`.replaceAll(',', '\\,'),
]

/** Gives `copy` the options that even the packets out. An ffmpeg before version 5 lacks the filter, and gets none. */
export async function copyEvenly(copy: (options: string[]) => Promise<void>): Promise<void> {
  await copy(COPY_EVENLY).catch((error: unknown) => {
    if (error instanceof FfmpegError) return copy([])
    throw error
  })
}
