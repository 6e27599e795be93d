/** `npm start`: sets up and builds what is not there yet, then becomes the application. */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { buildDir, projectDir } from './project.mjs'

const PARENT_CHECK_INTERVAL_MS = 500
const parent = process.ppid

await import('./setup.mjs')
// In a process of its own, or the bundler's memory would stay with the application all day.
const { status } = spawnSync(process.execPath, [join(projectDir, 'scripts/build.mjs')], { stdio: 'inherit' })
if (status !== 0) process.exit(1)

// npm passes a signal on only to the shell between us, which ends without a word.
const parentCheck = setInterval(() => {
  if (process.ppid === parent && isRunning(parent)) return
  clearInterval(parentCheck)
  // A real signal would end the process at once on Windows, which knows none.
  if (!process.emit('SIGTERM', 'SIGTERM')) process.exit()
}, PARENT_CHECK_INTERVAL_MS).unref()

// Paths in the switches are meant from where the command was typed, and a restart needs no set-up.
process.chdir(process.env.INIT_CWD ?? '.')
process.argv[1] = join(buildDir, 'main/index.js')
await import(pathToFileURL(process.argv[1]).href)

/**
 * On Windows a process keeps the number of a parent that has ended.
 * @param {number} pid
 */
function isRunning(pid) {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return /** @type {NodeJS.ErrnoException} */ (error).code === 'EPERM'
  }
}
