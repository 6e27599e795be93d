import { MINUTE, SECOND } from '@shared/time/durations'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTimeLimit } from './waiting'

test('of the time that the computer sleeps, a limit counts one step at most', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const onReached = vi.fn()
  const limit = startTimeLimit(MINUTE, onReached)
  // On waking, every timer that was set is due.
  vi.runOnlyPendingTimers()
  vi.advanceTimersByTime(54 * SECOND)
  expect(onReached).not.toHaveBeenCalled()
  vi.advanceTimersByTime(SECOND)
  expect(onReached).toHaveBeenCalledOnce()

  limit.restart()
  limit.stop()
  expect(vi.getTimerCount()).toBe(0)
})
