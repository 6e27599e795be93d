import { existsSync, renameSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { errorCode } from '@shared/errors'

const RETRIED_CODES = ['ENOENT', 'EBUSY', 'EPERM', 'EACCES']
const SYNC_RETRIES = 5
const SYNC_DELAY_MS = 50

/** On Windows a virus scanner holds a new file for a moment, and a rename can report a failure although it worked. */
export async function renameWithRetry(source: string, target: string, attempts = 6, baseDelayMs = 50): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(source, target)
    } catch (error) {
      if (hasMoved(error, source, target)) return
      if (!isWorthARetry(error) || attempt >= attempts) throw error
      await delay(baseDelayMs * 2 ** (attempt - 1))
    }
  }
}

/** For a caller that can't wait for others: everything stands still meanwhile, a quarter of a second at most. */
export function renameSyncWithRetry(source: string, target: string): void {
  for (let attempt = 1; ; attempt++) {
    try {
      renameSync(source, target)
      return
    } catch (error) {
      if (hasMoved(error, source, target)) return
      if (!isWorthARetry(error) || attempt > SYNC_RETRIES) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, SYNC_DELAY_MS)
    }
  }
}

function hasMoved(error: unknown, source: string, target: string): boolean {
  return errorCode(error) === 'ENOENT' && !existsSync(source) && existsSync(target)
}

function isWorthARetry(error: unknown): boolean {
  return RETRIED_CODES.includes(errorCode(error) ?? '')
}
