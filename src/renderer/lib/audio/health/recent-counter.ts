/*
 * Sums events over a sliding window of whole seconds: add files a count under its second, and
 * total leaves out the seconds that have passed.
 */
import { type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'

/** Counts the events of the last seconds in constant space, a bucket for each second. */
export class RecentCounter {
  lifetime = 0
  readonly #buckets = new Map<number, { second: Seconds; count: number }>()

  constructor(private readonly windowSec: Seconds = 30) {}

  add(nowMs: Milliseconds, count = 1): void {
    const second = Math.floor(nowMs / SECOND)
    const index = ((second % this.windowSec) + this.windowSec) % this.windowSec
    const bucket = this.#buckets.get(index)
    // With a window of 30, seconds 5 and 35 share index 5. The newer second replaces the older
    // count, so the map never outgrows the window.
    if (bucket?.second === second) bucket.count += count
    else this.#buckets.set(index, { second, count })
    this.lifetime += count
  }

  total(nowMs: Milliseconds): number {
    const now = Math.floor(nowMs / SECOND)
    return [...this.#buckets.values()]
      .filter(({ second }) => second > now - this.windowSec && second <= now)
      .reduce((sum, { count }) => sum + count, 0)
  }

  reset(): void {
    this.#buckets.clear()
    this.lifetime = 0
  }
}
