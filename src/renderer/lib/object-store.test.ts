import { expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { ObjectStore } from './object-store'

test('writes that are under way when the browser closes the database end, and the next one works', async () => {
  const store = new ObjectStore('quorvel-test', 'texts', 1, (database) => database.createObjectStore('texts'))
  const write = (key: number) => store.write((texts) => texts.put('x'.repeat(1_000_000), key))
  await write(0)
  let isClosed = false
  const writeOn = async (_: unknown, key: number) => {
    while (!isClosed) await write(key)
  }
  const ends = Promise.allSettled(Array.from({ length: 50 }, writeOn))
  // As it does on a full disk.
  await cdp().send('Storage.clearDataForOrigin', { origin: location.origin, storageTypes: 'indexeddb' })
  isClosed = true
  expect(await ends).toContainEqual({ status: 'rejected', reason: expect.any(DOMException) })
  // While it still clears them, it opens none.
  await expect.poll(() => write(0)).toBe(0)
})
