/*
 * Checks that a callback kept from an unmounted hook still reports, but only while the user it was
 * rendered for is signed in.
 */
import { renderHook } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, test } from 'vitest'
import { pushCurrentUserToMain } from './current-user'
import { useNotifyIfClosed } from './use-notify-if-closed'

test('what went wrong in a closed dialog is told to whoever closed it, and not to the next person', async () => {
  const toasts = watchToasts()
  await pushCurrentUserToMain('mara')
  const { result, unmount } = renderHook(() => useNotifyIfClosed())
  const [, notifyIfClosed] = result.current
  unmount()
  notifyIfClosed('Not saved')
  // Signing out counts as a change too: null differs from 'mara' just as 'jonas' does.
  for (const next of [null, 'jonas']) {
    await pushCurrentUserToMain(next)
    notifyIfClosed('Not sent')
  }
  expect(toasts()).toEqual(['error: Not saved.'])
})
