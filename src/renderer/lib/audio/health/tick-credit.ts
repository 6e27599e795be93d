import { type Milliseconds, SECOND } from '@shared/time/durations'

/** A page that was asleep heard nothing in that time. */
export const MAX_TICK_CREDIT_MS = 2 * SECOND

/** How much time one tick of a sound guard stands for. */
export function tickCredit(
  lastTickAt: Milliseconds | null,
  now: Milliseconds,
  atMost: Milliseconds = MAX_TICK_CREDIT_MS,
): Milliseconds {
  return lastTickAt === null ? 0 : Math.min(Math.max(0, now - lastTickAt), atMost)
}
