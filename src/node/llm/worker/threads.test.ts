/*
 * Runs the search for the best number of threads against a simulated clock and speed curve, so
 * many seconds of writing pass at once. Within a case one searcher goes through all the writes,
 * and each starts from what the last one settled on.
 */
import { SECOND } from '@shared/time/durations'
import { expect, test } from 'vitest'
import { WritingThreads } from './threads'

test.each([
  { speed: 'a small model', tokensPerSec: 200 },
  { speed: 'a large model', tokensPerSec: 10 },
])('$speed soon writes with about as many threads as do not wait for a core', ({ tokensPerSec }) => {
  let now = 0
  const threads = new WritingThreads(() => now)
  /** Returns the average number of threads of a token in the last part of the time. */
  const write = (seconds: number, usefulThreads: number, limit = 8) => {
    const counts: number[] = []
    threads.begin()
    for (const end = now + seconds * SECOND; now < end; threads.note(1, limit)) {
      // Up to the useful number each thread adds less: 4 write about 3 times as fast as 1. Beyond
      // it, writing is ten times slower than with 1.
      const speedUp = threads.count > usefulThreads ? 0.1 : threads.count ** 0.8
      now += SECOND / (tokensPerSec * speedUp)
      counts.push(threads.count)
    }
    // Leaves out the first half of the tokens, in which the search is still moving.
    const settled = counts.slice(-counts.length / 2)
    return settled.reduce((sum, count) => sum + count) / settled.length
  }
  expect(write(20, 8)).toBeGreaterThan(6)
  expect(write(20, 3)).toBeCloseTo(3, 0)
  expect(write(20, 1)).toBeCloseTo(1, 0)
  expect(write(40, 6)).toBeGreaterThan(4)
  // A limit below the current count takes hold at the first token noted, without waiting for a
  // full look.
  expect(write(1, 8, 2)).toBeLessThanOrEqual(2)
})
