/*
 * Turns the service's budget into the numbers of a meter, with negative counts taken as zero and
 * used plus free words equal to the capacity.
 */
import type { TermPackBudget } from '@shared/cloud/term-packs'

/** What one recording listens for, in words, and the share of each source in percent. */
export function termPackMeter({ own, learned, shared, packs, capacityWords, liveKeytermsMax }: TermPackBudget) {
  const counts = {
    own: Math.max(0, own.count),
    learned: Math.max(0, learned.count),
    shared: Math.max(0, shared.count),
    packs: Math.max(0, packs.count),
  }
  const used = counts.own + counts.learned + counts.shared + counts.packs
  // Never below what is used, so `free` cannot be negative.
  const capacity = Math.max(used, capacityWords)
  // Without the check for zero, 0 / 0 would give NaN.
  const percentOf = (count: number) => (capacity === 0 ? 0 : Math.min(100, (count / capacity) * 100))
  const waiting = Math.max(0, packs.waiting)
  // The sample never has more words than are waiting.
  const waitingSample = packs.waitingSample.slice(0, waiting)
  return {
    ...counts,
    used,
    capacity,
    free: capacity - used,
    percent: {
      own: percentOf(counts.own),
      learned: percentOf(counts.learned),
      shared: percentOf(counts.shared),
      packs: percentOf(counts.packs),
    },
    waiting,
    waitingSample,
    waitingMore: waiting - waitingSample.length,
    liveKeytermsMax,
  }
}
