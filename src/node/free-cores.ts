/** How many cores the other programs leave free, on every system. */
import { cpus } from 'node:os'
import { setTimeout as sleep } from 'node:timers/promises'

/** Long enough for counters that some systems advance every 16 ms. */
const SAMPLE_MS = 100

export async function measureFreeCores(): Promise<number> {
  const countFreeCores = watchFreeCores()
  await sleep(SAMPLE_MS)
  return countFreeCores()
}

/**
 * Returns a function that tells how many cores were free since its last call. What this process used itself, as
 * `readOwnMs` counts it, is free for it.
 */
export function watchFreeCores(
  readOwnMs = () => 0,
  readBusyMs = readBusyCoresMs,
  now = () => performance.now(),
): () => number {
  const read = () => ({ busyMs: readBusyMs() - readOwnMs(), at: now() })
  let last = read()
  return () => {
    const next = read()
    const busyCores = (next.busyMs - last.busyMs) / (next.at - last.at)
    last = next
    return Math.max(0, cpus().length - busyCores)
  }
}

/** The processor time of this process with all its threads. */
export function readOwnCpuMs(): number {
  const { user, system } = process.cpuUsage()
  return (user + system) / 1000
}

function readBusyCoresMs(): number {
  return cpus().reduce((sum, { times }) => sum + times.user + times.nice + times.sys + times.irq, 0)
}
