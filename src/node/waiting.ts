import { setTimeout as sleep } from 'node:timers/promises'

const POLL_INTERVAL_MS = 10

/** Waits for a promise, but no longer than this. Returns whether it was in time. */
export async function settlesWithin(timeoutMs: number, promise: Promise<unknown>): Promise<boolean> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<false>((resolve) => {
    timer = setTimeout(resolve, timeoutMs, false)
  })
  return Promise.race([promise.then(() => true), late]).finally(() => clearTimeout(timer))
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
