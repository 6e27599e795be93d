import { isUnserved } from '@renderer/lib/desktop'
import type { IpcSuccessResult } from '@shared/results'

/** Returns whether it worked. A copy on this computer that could not be written fails nothing: the next read writes it again. */
export async function writeThrough(what: string, write: Promise<IpcSuccessResult>): Promise<boolean> {
  try {
    const reply = await write
    if (!reply.success) throw new Error(reply.error)
    return true
  } catch (error) {
    if (!isUnserved(error)) console.warn(`[Cache] Failed to cache ${what}:`, error)
    return false
  }
}
