import { update } from '@bridge/namespaces/update'
import { setMainWindow } from '@main/window/main-window'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, test } from 'vitest'
import { checkInstalledBundle, WEBSITE_BUNDLE_ID } from './installed-bundle'
import { OtherCopyGuard, UPDATE_OTHER_COPY_CODE } from './other-copy'

interface Copy {
  /** Null when the signature cannot be read. */
  signature?: string | null
  hasReceipt?: boolean
  appPath?: string
}

const signed = (identifier: string, team: string) =>
  `Executable=/Applications/Quorvel.app/Contents/MacOS/Quorvel\nIdentifier=${identifier}\nTeamIdentifier=${team}\n`

function check({ signature = signed(WEBSITE_BUNDLE_ID, 'OURS'), hasReceipt = false, appPath }: Copy) {
  return checkInstalledBundle({
    platform: 'darwin',
    appPath: appPath ?? '/Applications/Quorvel.app/Contents/Resources/versions/1.0.0',
    ourTeamId: 'OURS',
    exists: (path) => hasReceipt && path === '/Applications/Quorvel.app/Contents/_MASReceipt',
    readSignature: async () => signature ?? Promise.reject(new Error('not signed at all')),
  })
}

test.each<[string, Copy, string]>([
  ['from the website', {}, 'ours'],
  ['signed without a team', { signature: signed(WEBSITE_BUNDLE_ID, 'not set') }, 'ours'],
  ['of another team', { signature: signed(WEBSITE_BUNDLE_ID, 'THEIRS') }, 'other-copy'],
  ['under another name', { signature: signed('org.example.fork', 'OURS') }, 'other-copy'],
  ['from the store', { hasReceipt: true }, 'other-copy'],
  ['from the store, unreadable', { hasReceipt: true, signature: null }, 'other-copy'],
  ['that is unreadable', { signature: null }, 'unknown'],
  ['without an identifier', { signature: 'TeamIdentifier=OURS' }, 'unknown'],
  ['outside a bundle', { appPath: '/opt/my.apps/quorvel' }, 'unknown'],
])('a copy %s', async (_what, copy, kind) => {
  expect((await check(copy)).kind).toBe(kind)
})

test('only another copy is refused; the page hears of it each time, the person once', async () => {
  const shell = installFakeShell()
  const window = shell.openWindow()
  setMainWindow(window)
  expect(await new OtherCopyGuard(() => check({ signature: null })).updateBlockedByOtherCopy({ fromTray: false })).toBe(
    false,
  )

  const guard = new OtherCopyGuard(() => check({ hasReceipt: true }))
  expect(await guard.updateBlockedByOtherCopy({ fromTray: true })).toBe(true)
  expect(shell.dialogs.messageBoxes).toHaveLength(0)
  await guard.updateBlockedByOtherCopy({ fromTray: false })
  await guard.updateBlockedByOtherCopy({ fromTray: false })
  expect(shell.dialogs.messageBoxes).toHaveLength(1)
  expect(window.page.pushed(update.onError.channel)).toMatchObject(Array(3).fill([{ code: UPDATE_OTHER_COPY_CODE }]))
})
