/** What set-up makes once and keeps outside the checkout, so that every clone of this user shares it. */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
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
  const lockFile = `${folder}.lock`
  await takeLock(lockFile)
  const workDir = `${folder}.work`
  try {
    if (existsSync(folder)) return
    // A set-up that was killed may have left it behind.
    rmSync(workDir, { recursive: true, force: true })
    mkdirSync(workDir)
    const output = mkdtempSync(join(workDir, 'output-'))
    await fill(output, mkdtempSync(join(workDir, 'scratch-')))
    renameSync(output, folder)
  } finally {
    rmSync(workDir, { recursive: true, force: true })
    rmSync(lockFile, { force: true })
  }
}

/** @param {string} lockFile */
async function takeLock(lockFile) {
  while (!createLock(lockFile)) {
    await delay(LOCK_POLL_MS)
    if (isAbandoned(lockFile)) rmSync(lockFile, { force: true })
  }
}

/** @param {string} lockFile */
function createLock(lockFile) {
  try {
    writeFileSync(lockFile, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code === 'EEXIST') return false
    throw error
  }
}

/** @param {string} lockFile */
function isAbandoned(lockFile) {
  try {
    const owner = Number(readFileSync(lockFile, 'utf8'))
    return !(owner > 0 && owner !== process.pid && process.kill(owner, 0))
  } catch (error) {
    return /** @type {NodeJS.ErrnoException} */ (error).code !== 'ENOENT'
  }
}
