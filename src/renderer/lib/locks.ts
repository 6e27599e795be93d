/**
 * Runs `work` as the only holder of `name` among all windows. The lock is freed when the work ends or its page dies.
 * It is not re-entrant: work that asks for the lock it holds waits for ever.
 */
export async function withLock<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  return await navigator.locks.request(`quorvel:${name}`, work)
}

export async function isLockHeld(name: string): Promise<boolean> {
  const { held = [] } = await navigator.locks.query()
  return held.some((lock) => lock.name === `quorvel:${name}`)
}
