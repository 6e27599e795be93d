import { runFfmpeg } from '@main/programs/ffmpeg'
import { MINUTE, type Seconds } from '@shared/time/durations'
import { ProbeCache } from './probe'

const probes = new ProbeCache()

/** Reads through a file that does not say how long it is, as a recorder's WebM. Returns 0 for one that is no media. */
export async function measureDuration(path: string): Promise<Seconds> {
  const stated = (await probes.probe(path))?.duration
  if (stated) return stated
  let seconds = 0
  await runFfmpeg(['-i', path, '-c', 'copy', '-f', 'null', '-'], {
    timeoutMs: null,
    stallMs: MINUTE,
    onProgress: (done) => {
      seconds = done
    },
  }).catch(() => {})
  return seconds
}
