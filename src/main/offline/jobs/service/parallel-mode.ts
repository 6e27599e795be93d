/*
 * Decides from the caller's wish and a reading of the memory whether both engines may run at once,
 * and gives a short reason with the answer. The decision uses nothing but its arguments, so it can
 * be tried with any figures.
 */
import { freemem, totalmem } from 'node:os'

const GIB = 2 ** 30
const MIN_TOTAL_GIB = 8
const MIN_FREE_GIB = 4

export interface Memory {
  totalBytes: number
  freeBytes: number
}

export function readMemory(): Memory {
  return { totalBytes: totalmem(), freeBytes: freemem() }
}

/** Whether words and speakers are found side by side. Both models are then in memory at once. */
export function resolveParallelMode(
  wish: boolean | undefined,
  { totalBytes, freeBytes }: Memory,
): { parallel: boolean; reason: string } {
  // Only this text is rounded, not the comparison: 6.2 GiB in total reads `low_memory(6gib<8gib)`.
  const shortfall = (bytes: number, neededGib: number) => `(${Math.round(bytes / GIB)}gib<${neededGib}gib)`
  if (wish === false) return { parallel: false, reason: 'caller_opt_out' }
  if (totalBytes < MIN_TOTAL_GIB * GIB) {
    return { parallel: false, reason: `low_memory${shortfall(totalBytes, MIN_TOTAL_GIB)}` }
  }
  if (freeBytes < MIN_FREE_GIB * GIB) {
    return { parallel: false, reason: `low_free_memory${shortfall(freeBytes, MIN_FREE_GIB)}` }
  }
  // A wish of true changes only the reason, since the memory limits above apply to it as well.
  return { parallel: true, reason: wish ? 'caller_opt_in' : 'default' }
}
