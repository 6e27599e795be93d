/** The child processes that are running, so that none outlives the application. */
import { type ChildProcess, spawn } from 'node:child_process'
import { SECOND } from '@shared/time/durations'

const QUIT_GRACE_MS = 2 * SECOND

const children = new Map<ChildProcess, () => void>()

/** Call it right after `spawn` or `fork`. At quit `askToEnd` is called, and a child that stays is killed. */
export function trackChild(child: ChildProcess, askToEnd: () => void = () => child.kill('SIGTERM')): void {
  // Without a process id it did not start, and no `exit` will come.
  if (child.pid === undefined) return
  children.set(child, askToEnd)
  child.once('exit', () => children.delete(child))
}

export function startPrograms(): () => Promise<void> {
  // For a child that starts during the quit, and for an exit that skips the stops.
  process.on('exit', killChildren)
  return endChildren
}

/** Resolves when every child has exited. */
export async function endChildren(graceMs = QUIT_GRACE_MS): Promise<void> {
  const exits = [...children].map(([child, askToEnd]) => {
    const exit = new Promise((resolve) => child.once('exit', resolve))
    askToEnd()
    return exit
  })
  const timer = setTimeout(killChildren, graceMs)
  await Promise.all(exits)
  clearTimeout(timer)
}

/** With `isGroup`, the child leads a process group, and all of it gets the signal. Never throws. */
export function killChild(child: ChildProcess, signal: 'SIGTERM' | 'SIGKILL', isGroup = false): void {
  if (child.pid === undefined) return
  try {
    if (isGroup) process.kill(-child.pid, signal)
    else if (process.platform !== 'win32') child.kill(signal)
    // Windows has no polite stop, and only this command also ends the child's children.
    else if (child.exitCode === null) {
      spawn('taskkill', ['/F', '/T', '/PID', String(child.pid)], { windowsHide: true })
        .on('error', () => child.kill())
        .on('exit', (exitCode) => exitCode && child.kill())
    }
  } catch {
    // It has ended already.
  }
}

function killChildren(): void {
  for (const child of children.keys()) child.kill('SIGKILL')
}
