import { type RecordingState, recording } from '@bridge/namespaces/recording'
import { localStore } from '@renderer/lib/local-store'
import { STORAGE_KEY } from '@renderer/lib/recording/save-heartbeat'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { useSignOutGuard } from './use-sign-out-guard'

function Menu({ navigate, signOut }: { navigate: () => void; signOut: () => void }) {
  const { guard, dialog } = useSignOutGuard(navigate)
  return (
    <>
      <button type="button" onClick={() => guard(signOut)}>
        Sign out
      </button>
      {dialog}
    </>
  )
}

function renderGuard() {
  const navigate = vi.fn()
  const signOut = vi.fn()
  render(<Menu navigate={navigate} signOut={signOut} />)
  return { navigate, signOut }
}

const records = (state: RecordingState & { hasUnsavedSound?: boolean }) => () =>
  fakeDesktop.handle(recording.getState, () => ({ ...state, isOwner: false, interrupted: null }))

const saves = (beatAt: number) =>
  localStore.writeJson(STORAGE_KEY, [{ id: '1', ids: ['1'], title: '', phase: 'uploading', startedAt: 0, beatAt }])

afterEach(() => useScreenRecordingStore.setState(useScreenRecordingStore.getInitialState()))

test.each([
  { given: records({ kind: 'meeting', paused: true }), says: 'It is paused', route: '/record?tab=meeting&reattach=1' },
  { given: records({ kind: 'live' }), says: 'Stop it first', route: '/record?tab=live' },
  { given: () => saves(Date.now()), says: 'It is being saved', route: '/record?tab=meeting' },
  { given: records({ kind: 'none', hasUnsavedSound: true }), says: 'being saved', route: '/record?tab=meeting' },
  {
    given: () => useScreenRecordingStore.setState({ phase: 'processing' }),
    says: 'being saved',
    route: '/record?tab=screen',
  },
])('signing out is refused with "$says", and the way leads to $route', async ({ given, says, route }) => {
  given()
  const { navigate, signOut } = renderGuard()
  await page.getByRole('button', { name: 'Sign out' }).click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent(says)
  await page.getByRole('button', { name: 'Go to the' }).click()

  await expect.poll(() => navigate.mock.calls).toEqual([[route]])
  expect(signOut).not.toHaveBeenCalled()
})

test('a save that died with its window blocks nothing', async () => {
  saves(0)
  const { signOut } = renderGuard()
  await page.getByRole('button', { name: 'Sign out' }).click()
  await expect.poll(() => signOut.mock.calls).toHaveLength(1)
})
