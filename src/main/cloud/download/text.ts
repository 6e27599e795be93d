import { SECOND } from '@shared/time/durations'
import { DownloadError } from './error'
import { cancelled, type DownloadAddress, openDownload, readText, stalled, unreachable } from './request'

const TIMEOUT_MS = 15 * SECOND
const MAX_BYTES = 4 * 1024 * 1024

/** A small file, such as a catalogue or a list of digests. Rejects with a `DownloadError` or with `CANCELLED`. */
export async function downloadText(
  address: DownloadAddress,
  { signal }: { signal?: AbortSignal } = {},
): Promise<string> {
  const timeLimit = AbortSignal.timeout(TIMEOUT_MS)
  try {
    return await readText(
      await openDownload(address, signal ? AbortSignal.any([signal, timeLimit]) : timeLimit),
      MAX_BYTES,
    )
  } catch (error) {
    if (signal?.aborted) throw cancelled()
    if (error instanceof DownloadError) throw error
    throw timeLimit.aborted ? stalled() : unreachable(address, error)
  }
}
