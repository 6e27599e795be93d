import { existsSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { errorCode } from '@shared/errors'

const RETRIED_CODES = ['ENOENT', 'EBUSY', 'EPERM', 'EACCES']

/** On Windows a virus scanner holds a new file for a moment, and a rename can report a failure although it worked. */
export async function renameWithRetry(source: string, target: string, attempts = 6, baseDelayMs = 50): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(source, target)
    } catch (error) {
      const code = errorCode(error) ?? ''
      if (code === 'ENOENT' && !existsSync(source) && existsSync(target)) return
      if (!RETRIED_CODES.includes(code) || attempt >= attempts) throw error
      await delay(baseDelayMs * 2 ** (attempt - 1))
    }
  }
}
