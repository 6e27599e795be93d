/*
 * Checks that calls made during an unfinished run lead to exactly one more run after it.
 */
import { expect, test } from 'vitest'
import { deferred } from '../deferred'
import { delay } from './delay'
import { throttle } from './throttle'

test('a throttled run waits for the last one, however often it is asked for', async () => {
  const ends = [deferred(), deferred()]
  let started = 0
  const run = throttle(() => ends[started++]?.promise, 1)
  // Each wait of 5 ms outlasts the interval of 1 ms, so only the pending promise can hold back the
  // second run.
  for (let call = 0; call < 3; call++) {
    run()
    await delay(5)
  }
  expect(started).toBe(1)
  ends[0]?.resolve()
  await expect.poll(() => started).toBe(2)
  ends[1]?.resolve()
  await delay(5)
  expect(started).toBe(2)
})
