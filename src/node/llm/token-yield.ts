/** While live speech is being decoded, a generation on the graphics card pauses after every token. */

export const TOKEN_YIELD_SLEEP_MS = 15
/** The worker stops yielding by itself when the main process no longer renews the demand. */
const YIELD_DEMAND_TTL_MS = 750
export const YIELD_DEMAND_REFRESH_MS = 250

export function resolveYieldExpiry(nowMs: number): number {
  return nowMs + YIELD_DEMAND_TTL_MS
}

export function shouldYieldForLiveDecode(nowMs: number, yieldUntilMs: number, gpuResident: boolean): boolean {
  return gpuResident && nowMs < yieldUntilMs
}
