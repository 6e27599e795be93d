/*
 * Hashes by path through the desktop bridge first, and in this page's memory when that yields no
 * usable hash.
 */
import { desktop, logFailure } from '@renderer/lib/desktop'

const IN_MEMORY_HASH_LIMIT_BYTES = 64 * 1024 * 1024

/** The SHA-256 of a picked file in hexadecimal, or null when it can't be had. Never rejects. */
export async function computeUploadSha256({ path, blob }: { path?: string; blob?: Blob }): Promise<string | null> {
  if (path) {
    const failed = logFailure('[upload-fingerprint] main-process hash failed; trying in memory:')
    const hash = await desktop.audio.hashFile(path).catch(failed)
    // A reply of any other shape falls through to the blob.
    if (hash && /^[0-9a-f]{64}$/i.test(hash)) return hash
  }
  if (!blob || blob.size > IN_MEMORY_HASH_LIMIT_BYTES) return null
  return hashInMemory(blob).catch(logFailure('[upload-fingerprint] in-memory hash failed; completing without sha256:'))
}

async function hashInMemory(blob: Blob): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', await blob.arrayBuffer())
  // Without the padding, byte 10 would give 'a' for '0a' and the text would fall short of 64
  // digits.
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
