/*
 * Drives a `JobLoop` over a queue of two arrays, with fake timers in place of real seconds. Each
 * test makes its own queue, moves the clock and compares what has ended with what was expected.
 */
import { delay } from '@shared/time/delay'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { JobLoop } from './job-loop'

/** A queue as small as one can be: a job is its name, and takes a second. */
function makeQueue() {
  const waiting: string[] = []
  const ended: string[] = []
  const loop = new JobLoop('[Test] the next job', async (signal) => {
    const job = waiting.shift()
    if (job === 'unreadable') throw new Error('disk full')
    if (!job) return false
    await delay(1000, signal)
    // An aborted `delay` has to return, not reject, for a cancelled job to get here. After a stop
    // nothing is noted.
    if (!loop.isStopped) ended.push(signal.aborted ? `${job} cancelled` : job)
    return true
  })
  const enqueue = (...jobs: string[]) => {
    waiting.push(...jobs)
    loop.wake()
  }
  return { loop, waiting, ended, enqueue }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('jobs run one at a time, and one that is queued while the last one ends has its turn too', async () => {
  const { loop, ended, enqueue } = makeQueue()
  enqueue('a', 'b')
  await vi.advanceTimersByTimeAsync(1500)
  expect(ended).toEqual(['a'])
  // At 1500 ms `b` is half done, so this promise stands for the look at the queue that follows it.
  const running = loop.runNow()
  await vi.advanceTimersByTimeAsync(1000)
  expect(ended).toEqual(['a', 'b'])
  await running.then(() => enqueue('c'))
  await vi.advanceTimersByTimeAsync(1500)
  expect(ended).toEqual(['a', 'b', 'c'])
})

test('a cancel ends the running job alone, and a quit leaves the others as they are', async () => {
  const { loop, waiting, ended, enqueue } = makeQueue()
  enqueue('a', 'b', 'c')
  await vi.advanceTimersByTimeAsync(500)
  loop.cancelRunning()
  await vi.advanceTimersByTimeAsync(500)
  await loop.stop()
  enqueue('d')
  await loop.runNow()
  await vi.advanceTimersByTimeAsync(10_000)
  // `b` started after the cancel and was cut off by the stop: already taken from `waiting`, never
  // noted in `ended`.
  expect([ended, waiting]).toEqual([['a cancelled'], ['c', 'd']])
})

test('of several wakes the earliest counts, and a fault only holds the queue up', async () => {
  const { loop, ended, waiting } = makeQueue()
  waiting.push('unreadable', 'a')
  loop.wake(60_000)
  loop.wake(2000)
  loop.wake(60_000)
  await vi.advanceTimersByTimeAsync(2000)
  expect(waiting).toEqual(['a'])
  // The fault at 2000 ms puts the next look off by 5000, and `a` takes 1000, so it ends at 8000.
  await vi.advanceTimersByTimeAsync(6000)
  expect(ended).toEqual(['a'])
})
