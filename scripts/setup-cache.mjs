/** What set-up makes once and keeps outside the checkout, so that every clone of this user shares it. */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

const LOCK_POLL_MS = 500

export const cacheDir =
  process.env.QUORVEL_CACHE_DIR || join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'quorvel-setup')

/**
 * Makes `folder` unless it exists. It appears whole or not at all; a second set-up waits for the first.
 * @param {string} folder
 * @param {(output: string, scratch: string) => Promise<void> | void} fill
 */
export async function makeOnce(folder, fill) {
  if (existsSync(folder)) return
  mkdirSync(cacheDir, { recursive: true })
  const lock = await takeLock(folder)
  const workDir = `${folder}.work`
  try {
    if (existsSync(folder)) return
    // A set-up that was killed may have left it behind.
    tryRemove(workDir)
    mkdirSync(workDir, { recursive: true })
    const output = mkdtempSync(join(workDir, 'output-'))
    await fill(output, mkdtempSync(join(workDir, 'scratch-')))
    renameSync(output, folder)
  } finally {
    tryRemove(workDir)
    lock.close()
  }
}

/**
 * The compilers of a set-up that was killed may still be writing there. That harms nothing: each try has its own folders.
 * @param {string} folder
 */
function tryRemove(folder) {
  try {
    rmSync(folder, { recursive: true, force: true })
  } catch (error) {
    console.warn(`${folder} was not removed: ${error}`)
  }
}

/**
 * The lock is a socket with an abstract name, which Linux releases when its owner ends, however that happens. Set-up
 * caches nothing on other systems.
 * @param {string} folder
 */
async function takeLock(folder) {
  const name = `\0quorvel-setup-${createHash('sha1').update(folder).digest('hex')}`
  for (;;) {
    try {
      const lock = createServer().listen(name)
      await once(lock, 'listening')
      return lock
    } catch (error) {
      if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EADDRINUSE') throw error
      await delay(LOCK_POLL_MS)
    }
  }
}
