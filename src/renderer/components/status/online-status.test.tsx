/*
 * Checks that a query which failed while the cloud was away is read again once the status bar
 * learns that the cloud is back. The faked sync state and the reader of the recording share the
 * variable `online`.
 */
import { offlineSync } from '@bridge/namespaces/offline/sync'
import { queryClient } from '@renderer/lib/query-client'
import { useQuery } from '@tanstack/react-query'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { OnlineStatusBar } from './OnlineStatusBar'

function Recording({ read }: { read(): Promise<string> }) {
  // Without a retry the failure shows at once, and no later attempt of the query itself can pass
  // for the recovery.
  const { data, isError } = useQuery({ queryKey: ['recording'], queryFn: read, retry: false })
  return <p>{data ?? (isError && 'Not read')}</p>
}

test('what could not be read without the cloud is read when it is back', async () => {
  let online = false
  fakeDesktop.handle(offlineSync.getState, () => ({ online, pendingCount: 0 }))
  render(
    <>
      <OnlineStatusBar />
      <Recording read={() => (online ? Promise.resolve('The words') : Promise.reject(new Error('Away')))} />
    </>,
  )
  await expect.element(page.getByText('Offline')).toBeVisible()
  await expect.element(page.getByText('Not read')).toBeVisible()
  online = true
  // Changing the variable notifies nobody. This makes the sync state be asked for again, and
  // leaves the key of the recording alone.
  await queryClient.invalidateQueries({ queryKey: ['offline-sync-state'] })
  await expect.element(page.getByText('The words')).toBeVisible()
})
