/** Two ways to learn the length of a picked file. Neither rejects. */
import { SECOND, type Seconds } from '@shared/time/durations'

/** Decoded sound is many times the size of its file. */
const MAX_DECODE_BYTES = 4 * 1024 * 1024
const MEDIA_ELEMENT_TIMEOUT_MS = 5 * SECOND
const LOWEST_SAMPLE_RATE = 8000

/** Reads only the file's header, which a recorder's WebM leaves without a length. */
export function tryMediaElement(blob: Blob): Promise<Seconds | undefined> {
  if (blob.size === 0) return Promise.resolve(undefined)
  const element = Object.assign(new Audio(), { preload: 'metadata' })
  const url = URL.createObjectURL(blob)
  return new Promise<Seconds | undefined>((resolve) => {
    element.addEventListener('loadedmetadata', () => resolve(asDuration(element.duration)))
    element.addEventListener('error', () => resolve(undefined))
    AbortSignal.timeout(MEDIA_ELEMENT_TIMEOUT_MS).addEventListener('abort', () => resolve(undefined))
    element.src = url
  }).finally(() => {
    URL.revokeObjectURL(url)
    element.removeAttribute('src')
    element.load()
  })
}

export async function tryDecodeAudioData(blob: Blob): Promise<Seconds | undefined> {
  if (blob.size > MAX_DECODE_BYTES) return undefined
  try {
    // An offline context opens no sound device, so there is nothing to close.
    const context = new OfflineAudioContext(1, 1, LOWEST_SAMPLE_RATE)
    return asDuration((await context.decodeAudioData(await blob.arrayBuffer())).duration)
  } catch {
    return undefined
  }
}

function asDuration(seconds: number): Seconds | undefined {
  return Number.isFinite(seconds) && seconds > 0 ? seconds : undefined
}
