import { setTimeout as sleep } from 'node:timers/promises'
import { SECOND } from '@shared/time/durations'

const POLL_INTERVAL_MS = 10
const LONGEST_STEP_MS = 5 * SECOND

export interface TimeLimit {
  restart(): void
  stop(): void
}

/**
 * For work that may take minutes. On Windows and macOS a timer also counts the time in which the computer sleeps, so the
 * wait is cut into steps, of which a sleep ends only one.
 */
export function startTimeLimit(limitMs: number, onReached: () => void): TimeLimit {
  let timer: NodeJS.Timeout | undefined
  const stop = () => clearTimeout(timer)
  const wait = (leftMs: number) => {
    const stepMs = Math.min(leftMs, LONGEST_STEP_MS)
    timer = setTimeout(() => (leftMs > stepMs ? wait(leftMs - stepMs) : onReached()), stepMs)
  }
  const restart = () => {
    stop()
    wait(limitMs)
  }
  restart()
  return { restart, stop }
}

/** For what another program does without telling us. Returns whether it happened in time. */
export async function becomesTrueWithin(timeoutMs: number, check: () => boolean | Promise<boolean>): Promise<boolean> {
  const deadline = performance.now() + timeoutMs
  while (!(await check())) {
    if (performance.now() > deadline) return false
    await sleep(POLL_INTERVAL_MS)
  }
  return true
}
