import { runFfmpeg } from '@main/programs/ffmpeg'
import { errorCode } from '@shared/errors'
import { MINUTE, type Seconds } from '@shared/time/durations'
import { ProbeCache } from './probe'

const probes = new ProbeCache()

/** Reads through a file that does not say how long it is, as a recorder's WebM. Returns 0 for one that cannot be played. */
export async function measureDuration(path: string): Promise<Seconds> {
  const stated = (await probes.probe(path))?.duration
  if (stated) return stated
  let seconds = 0
  const onProgress = (done: Seconds) => {
    seconds = done
  }
  const options = { timeoutMs: null, stallMs: MINUTE, onProgress }
  await runFfmpeg(['-i', path, '-c', 'copy', '-f', 'null', '-'], options).catch((error: unknown) => {
    if (errorCode(error) === 'CANCELLED') throw error
  })
  return seconds
}
