import { app, type DbRecoveryNotice } from '@bridge/namespaces/app'
import { update } from '@bridge/namespaces/update'
import { useUpdateStore } from '@renderer/lib/updates/store'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { App } from '../App'
import DbRecoveryDialog from './DbRecoveryDialog'
import DbUnavailableScreen from './DbUnavailableScreen'
import { LocalWorkFailedBanner } from './RestartBanners'

beforeEach(() => useUpdateStore.setState(useUpdateStore.getInitialState()))

test.each([
  { copy: 'cannot update', supported: false, words: /then restart\.$/ },
  { copy: 'can update', supported: true, words: /then restart\. If the fault is ours, a fix is on its way/ },
])('without a database, a copy that $copy promises no more than it can keep', async ({ supported, words }) => {
  useUpdateStore.setState({ supported })
  render(<DbUnavailableScreen />)
  await expect.element(page.getByText('Nothing is deleted.')).toHaveTextContent(words)
})

test('without a database there is only a restart, which installs the fix once it has arrived', async () => {
  fakeDesktop.handle(app.isDbUnavailable, () => true)
  fakeDesktop.handle(app.relaunch, () => {})
  fakeDesktop.handle(update.install, () => true)
  render(<App />)
  const restart = page.getByRole('button', { name: 'Restart now' })

  await restart.click()
  await expect.poll(() => fakeDesktop.callsOf(app.relaunch)).toHaveLength(1)
  expect(document.querySelector('nav')).toBeNull()

  fakeDesktop.push(update.onDownloaded, { version: '2.0.0', releaseDate: '' })
  await expect.element(page.getByText('The fix is here')).toBeVisible()
  await expect.element(page.getByText('a restart puts it in place')).toBeVisible()
  await restart.click()
  await expect.poll(() => fakeDesktop.callsOf(update.install)).toHaveLength(1)
  expect(fakeDesktop.callsOf(app.relaunch)).toHaveLength(1)
})

test('when work on this computer did not start, the window says why and offers a restart', async () => {
  fakeDesktop.handle(app.getOfflineInitFailure, () => ({ message: 'no such module', at: 1 }))
  fakeDesktop.handle(app.relaunch, () => {})
  render(<LocalWorkFailedBanner />)
  await expect.element(page.getByText('Your recordings are safe')).toHaveTextContent('(no such module)')
  await page.getByRole('button', { name: 'Restart' }).click()
  await expect.poll(() => fakeDesktop.callsOf(app.relaunch)).toHaveLength(1)
})

const REBUILT: DbRecoveryNotice = {
  backupPath: '/data/quorvel.corrupt-1.db',
  salvageComplete: true,
  source: 'damaged',
  schemaReadable: true,
  rowsCopied: 1200,
  tables: [{ table: 'meeting_notes', copied: 1200 }],
}

test.each<[Partial<DbRecoveryNotice>, RegExp]>([
  [{}, /Everything that could be read.*Notes1,200 saved/],
  [{ tables: [{ table: 'meeting_notes', copied: 3, readError: 'malformed' }] }, /A part.*3 saved, some may be missing/],
  [{ salvageComplete: false, rowsCopied: 0, tables: [] }, /A part/],
  [{ schemaReadable: false, rowsCopied: 0, tables: [] }, /starts afresh.*nothing in it could be read/],
])('a rebuild with %o is told truthfully, and forgotten only when it was read', async (differences, words) => {
  fakeDesktop.handle(app.getDbRecoveryNotice, () => ({ ...REBUILT, ...differences }))
  render(<DbRecoveryDialog />)
  await expect.element(page.getByRole('dialog')).toHaveTextContent(words)
  expect(fakeDesktop.callsOf(app.clearDbRecoveryNotice)).toHaveLength(0)

  await page.getByRole('button', { name: 'Continue' }).click()
  expect(fakeDesktop.callsOf(app.clearDbRecoveryNotice)).toHaveLength(1)
})
