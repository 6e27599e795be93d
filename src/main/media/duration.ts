import { runFfmpeg } from '@main/programs/ffmpeg'
import { errorCode } from '@shared/errors'
import { MINUTE, type Seconds } from '@shared/time/durations'
import { probes } from './probe'

/** Reads through a file that does not say how long it is, as a recorder's WebM. Returns 0 for one that cannot be played. */
export async function measureDuration(path: string, signal?: AbortSignal): Promise<Seconds> {
  const stated = (await probes.probe(path, signal))?.duration
  if (stated) return stated
  let seconds = 0
  const onProgress = (done: Seconds) => {
    seconds = done
  }
  const options = { timeoutMs: null, stallMs: MINUTE, signal, onProgress }
  await runFfmpeg(['-i', path, '-c', 'copy', '-f', 'null', '-'], options).catch((error: unknown) => {
    if (errorCode(error) === 'CANCELLED') throw error
  })
  return seconds
}
