import { SECOND } from '@shared/time/durations'
import { expect, onTestFinished, test, vi } from 'vitest'
import { SerialWork } from './serial-work'

test('after a fault the work goes on by itself, until it is stopped', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const doNext = vi.fn(async () => false).mockRejectedValue(new Error('database or disk is full'))
  const work = new SerialWork('test pieces', doNext)
  for (let pieces = 0; pieces < 3; pieces++) work.resume()
  await expect.poll(() => doNext).toHaveBeenCalledTimes(3)
  await expect.poll(() => vi.getTimerCount()).toBe(1)

  doNext.mockResolvedValueOnce(true).mockResolvedValue(false)
  vi.advanceTimersByTime(30 * SECOND)
  await expect.poll(() => doNext).toHaveBeenCalledTimes(5)
  await work.stop()
  expect(vi.getTimerCount()).toBe(0)
})
