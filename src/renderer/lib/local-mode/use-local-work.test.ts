import { offlineLocalWork } from '@bridge/namespaces/offline/local-work'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { renderHook } from '@test/pages/render'
import { expect, test } from 'vitest'
import { EMPTY_LOCAL_WORK, useLocalWork } from './use-local-work'

test('after a change the list is read once, however many parts of a page follow it', async () => {
  fakeDesktop.handle(offlineLocalWork.snapshot, () => EMPTY_LOCAL_WORK)
  renderHook(() => [useLocalWork(), useLocalWork(), useLocalWork()])
  const reads = () => fakeDesktop.callsOf(offlineLocalWork.snapshot).length
  await expect.poll(reads).toBe(1)
  for (const after of [2, 3]) {
    fakeDesktop.push(offlineLocalWork.onChanged)
    await expect.poll(reads).toBe(after)
  }
})
