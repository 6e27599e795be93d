/*
 * Feeds hand-set counters and a hand-set clock to the core counter, so real load plays no part.
 */
import { cpus } from 'node:os'
import { expect, test } from 'vitest'
import { watchFreeCores } from './free-cores'

test('free are the cores that no other program has used since the last call', () => {
  const counters = { own: 0, all: 0, now: 0 }
  const countFreeCores = watchFreeCores(
    () => counters.own,
    () => counters.all,
    () => counters.now,
  )
  const othersUsed = (since: Partial<typeof counters>) => {
    Object.assign(counters, since)
    return cpus().length - countFreeCores()
  }
  expect(othersUsed({ own: 200, all: 300, now: 100 })).toBe(1)
  // Own use stays 200, so others went from 100 to 500 in 200 ms: two cores.
  expect(othersUsed({ all: 700, now: 300 })).toBe(2)
})
