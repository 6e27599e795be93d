import type { DesktopAPI } from '@bridge/contract'
import { AppError } from '@shared/errors'

/** Well below what the main process takes at once. */
const SPOOL_PART_BYTES = 4 * 1024 * 1024

type Hub = Pick<DesktopAPI['offline']['hub'], 'cloudSpoolBegin' | 'cloudSpoolAppend' | 'cloudSpoolAbort'>

interface SpoolOptions {
  /** Such as `.mp3`. */
  extension?: string
  onProgress?(bytes: number): void
}

/** Writes a download to the disk part by part, so that this page never holds all of it. Returns the spool's id. */
export async function spoolResponseToDisk(
  { body }: Response,
  hub: Hub,
  { extension, onProgress }: SpoolOptions = {},
): Promise<string> {
  if (!body) throw new AppError('NO_BODY', 'The download had no body')
  const { spoolId } = await hub.cloudSpoolBegin(extension)
  let chunks: Uint8Array<ArrayBuffer>[] = []
  let collected = 0
  let written = 0

  async function flush() {
    if (collected === 0) return
    const part = new Uint8Array(await new Blob(chunks).arrayBuffer())
    chunks = []
    collected = 0
    await hub.cloudSpoolAppend(spoolId, part)
    written += part.length
    onProgress?.(written)
  }

  try {
    const reader = body.getReader()
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      if (next.value.length === 0) continue
      chunks.push(next.value)
      collected += next.value.length
      if (collected >= SPOOL_PART_BYTES) await flush()
    }
    await flush()
    return spoolId
  } catch (error) {
    await Promise.resolve(hub.cloudSpoolAbort(spoolId)).catch(() => {})
    throw error
  }
}
