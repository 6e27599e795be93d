/*
 * Waits for a timer or an abort, whichever comes first, and never rejects.
 */
import type { Milliseconds } from './durations'

/** Resolves early when the signal aborts. */
export function delay(ms: Milliseconds, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    // A signal that has already aborted fires no further event, so it is checked before listening.
    if (signal?.aborted) return resolve()
    const end = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, ms)
    signal?.addEventListener('abort', end)
  })
}
