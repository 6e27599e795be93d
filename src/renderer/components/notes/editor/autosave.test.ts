import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Autosave, type SaveStatus } from './autosave'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function start() {
  const [save, keep] = [vi.fn(async () => {}), vi.fn()]
  const statuses: SaveStatus[] = []
  const autosave = new Autosave(save, (status) => statuses.push(status), keep)
  async function type(keys: number, everyMs: number) {
    for (let key = 0; key < keys; key++) {
      autosave.changed()
      await vi.advanceTimersByTimeAsync(everyMs)
    }
  }
  return { autosave, save, keep, statuses, type }
}

test('a burst is saved once, two seconds after its last key', async () => {
  const { save, statuses, type } = start()
  await type(10, 100)
  await vi.advanceTimersByTimeAsync(1899)
  expect(save).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save).toHaveBeenCalledOnce()
  expect(statuses).toEqual(['saving', 'saved', 'idle'])
})

test('typing without a pause is saved every four seconds', async () => {
  const { save, type } = start()
  await type(25, 1000)
  expect(save).toHaveBeenCalledTimes(6)
})

test('a failed save is tried again, but not after the last try at closing', async () => {
  const { autosave, save, statuses, type } = start()
  save.mockRejectedValueOnce(new Error('locked'))
  await type(1, 7000)
  expect(statuses).toEqual(['saving', 'failed', 'saved'])

  save.mockClear().mockRejectedValue(new Error('disk full'))
  await type(1, 0)
  expect(await autosave.close()).toBe(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save).toHaveBeenCalledOnce()
})

test('what is typed during a slow save is kept here meanwhile, and saved after it', async () => {
  const { autosave, save, keep, type } = start()
  save.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 60_000)))
  await type(1, 2500)
  await type(20, 1000)
  expect(keep).toHaveBeenCalledTimes(5)
  const closing = autosave.close()
  expect([save.mock.calls.length, keep.mock.calls.length]).toEqual([1, 6])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await closing).toBe(true)
  expect(save).toHaveBeenCalledTimes(2)
})
