import { existsSync, renameSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { errorCode } from '@shared/errors'

const RETRIED_CODES = ['ENOENT', 'EBUSY', 'EPERM', 'EACCES']
const SYNC_RETRIES = 5
const RETRY_DELAY_MS = 50

/** On Windows a virus scanner holds a new file for a moment, and a rename can report a failure although it worked. */
export async function renameWithRetry(source: string, target: string, attempts = 6): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(source, target)
    } catch (error) {
      if (hasMoved(error, source, target)) return
      if (!isWorthARetry(error) || attempt >= attempts) throw error
      await delay(RETRY_DELAY_MS * 2 ** (attempt - 1))
    }
  }
}

/**
 * Windows replaces neither a program that runs nor a file that a player has open, but lets them be moved away, to `aside`.
 * After a crash in between, the caller must be able to go on without a file at `target`.
 */
export async function replaceFileInUse(source: string, target: string, aside: string): Promise<void> {
  const isReplaced = await renameWithRetry(source, target, 1).then(
    () => true,
    () => false,
  )
  if (!isReplaced) await replaceViaAside(source, target, aside)
  await rm(aside, { force: true }).catch(() => {})
}

async function replaceViaAside(source: string, target: string, aside: string): Promise<void> {
  // Then it is the new file that somebody holds.
  if (!existsSync(target)) return renameWithRetry(source, target)
  await renameWithRetry(target, aside)
  try {
    await renameWithRetry(source, target)
  } catch (error) {
    await renameWithRetry(aside, target)
    throw error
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
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RETRY_DELAY_MS)
    }
  }
}

function hasMoved(error: unknown, source: string, target: string): boolean {
  return errorCode(error) === 'ENOENT' && !existsSync(source) && existsSync(target)
}

function isWorthARetry(error: unknown): boolean {
  return RETRIED_CODES.includes(errorCode(error) ?? '')
}
