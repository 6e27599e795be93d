/** Watches the memory and the event loop of the process that runs it. */
import { readFileSync } from 'node:fs'

const TICK_MS = 5

export interface Load {
  /** At its highest. */
  growthBytes: number
  /** The longest time between two ticks. What is neither computing nor waiting for a core is a blocking call. */
  longestStall: { ms: number; computingMs: number; waitingForCoreMs: number }
  /** The most that was computed between two ticks. Unlike a stall, it hardly depends on other programs. */
  longestComputingMs: number
}

/** Returns the function that stops it. */
export function startLoadMeter(): () => Load {
  const memoryAtStart = process.memoryUsage.rss()
  const load = { growthBytes: 0, longestStall: { ms: 0, computingMs: 0, waitingForCoreMs: 0 }, longestComputingMs: 0 }
  let last = readClocks()
  const timer = setInterval(() => {
    const now = readClocks()
    const ms = now.ms - last.ms
    const computingMs = now.computingMs - last.computingMs
    const waitingForCoreMs = now.waitingForCoreMs - last.waitingForCoreMs
    if (ms > load.longestStall.ms) load.longestStall = { ms, computingMs, waitingForCoreMs }
    load.longestComputingMs = Math.max(load.longestComputingMs, computingMs)
    load.growthBytes = Math.max(load.growthBytes, process.memoryUsage.rss() - memoryAtStart)
    last = now
  }, TICK_MS)
  return () => {
    clearInterval(timer)
    return load
  }
}

/** Linux counts, for each thread, the nanoseconds on a core and those in the queue for one. */
function readClocks(): Load['longestStall'] {
  const [computing = 0, waiting = 0] = readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ').map(Number)
  return { ms: performance.now(), computingMs: computing / 1e6, waitingForCoreMs: waiting / 1e6 }
}
