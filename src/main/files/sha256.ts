import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'

/** Hashing this much takes a few milliseconds, so the event loop keeps turning. */
const CHUNK_BYTES = 1024 * 1024

/** In lower-case hexadecimal. */
export async function computeSha256(path: string, signal?: AbortSignal): Promise<string> {
  const hash = createHash('sha256')
  for await (const chunk of createReadStream(path, { highWaterMark: CHUNK_BYTES, signal })) hash.update(chunk)
  return hash.digest('hex')
}
