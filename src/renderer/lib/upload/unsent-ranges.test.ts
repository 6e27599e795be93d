import { expect, test, vi } from 'vitest'
import {
  appendLiveUnsentRanges,
  MAX_UNSENT_RANGES,
  markLiveUnsentRangesSaved,
  storeLiveUnsentRanges,
  toUnsentRanges,
} from './unsent-ranges'

type Pair = [startMs: number, endMs: number]

function joined(pairs: Pair[]): Pair[] {
  const ranges = toUnsentRanges(pairs.map(([start, end]) => ({ start: start * 32, end: end * 32 })))
  return ranges.map(({ startMs, endMs }) => [startMs, endMs])
}

async function sentWith(sessionId: string) {
  const form = new FormData()
  await appendLiveUnsentRanges(form, sessionId)
  return form.get('liveUnsentRanges')
}

// biome-ignore format: a table
test.each<[string, Pair[], Pair[]]>([
  ['400 ms apart', [[0, 1000], [1400, 2000]], [[0, 2000]]],
  ['600 ms apart', [[1600, 2000], [0, 1000]], [[0, 1000], [1600, 2000]]],
  ['one inside the other', [[0, 5000], [1000, 2000]], [[0, 5000]]],
  ['empty', [[700, 700]], []],
])('stretches that are %s', (_, given, expected) => {
  expect(joined(given)).toEqual(expected)
})

test('too many stretches are joined where they are closest, so that none is left out', () => {
  const far = Array.from({ length: MAX_UNSENT_RANGES }, (_, index): Pair => [index * 10_000, index * 10_000 + 100])
  expect(joined([...far, [31_000, 31_100]])).toEqual(far.with(3, [30_000, 31_100]))
})

test('a report waits for its save until it is replaced or twenty newer ones have come', async () => {
  const ranges = [{ startMs: 0, endMs: 100 }]
  const clock = vi.spyOn(Date, 'now')
  for (let index = 0; index <= 20; index++) {
    // Two within one millisecond would be equally old.
    clock.mockReturnValue(index)
    await storeLiveUnsentRanges(`session-${index}`, ranges)
  }
  clock.mockRestore()
  await storeLiveUnsentRanges('session-2', [])

  expect(await Promise.all(['session-0', 'session-1', 'session-2'].map(sentWith))).toEqual([
    null,
    JSON.stringify(ranges),
    null,
  ])
})

test('a report that waits for its save outlasts those of any number of saved meetings', async () => {
  const ranges = [{ startMs: 0, endMs: 100 }]
  await storeLiveUnsentRanges('waiting', ranges)
  for (let index = 0; index <= 20; index++) {
    await storeLiveUnsentRanges(`saved-${index}`, ranges)
    await markLiveUnsentRangesSaved(`saved-${index}`)
  }
  expect(await sentWith('waiting')).toBe(JSON.stringify(ranges))
  expect(await sentWith('saved-0')).toBeNull()
})
