import { chmodSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { signIn } from '../support/account-steps'
import { launchApp } from '../support/launch-app'
import { type RunningApp, userDataDirOf } from '../support/running-app'

async function dismissNotice(app: RunningApp, message: string): Promise<void> {
  const dialog = await app.findPage((url) => url.includes('message-box'))
  await dialog.getByText(message).waitFor()
  // The window may be gone before the driver has heard back from its click.
  await Promise.all([
    dialog.waitForEvent('close'),
    dialog
      .getByRole('button', { name: 'OK', exact: true })
      .click()
      .catch(() => {}),
  ])
}

test('when the store of the service is destroyed, the person is told and signs in to the same account', async () => {
  const home = temporaryFolder()
  const dataDir = join(userDataDirOf(home), 'cloud')
  const cloud = await TestCloud.create(dataDir)
  const mara = await cloud.createAccount()
  await cloud.stop()
  writeFileSync(join(dataDir, 'cloud.db'), 'x'.repeat(9000))

  const { app, page } = await launchApp({ home })
  await dismissNotice(app, 'Your account data was repaired')
  await signIn(page, mara)
})

test('with a file in place of its folder the window opens and says so; the data folder is made private', async () => {
  const home = temporaryFolder()
  const userDataDir = userDataDirOf(home)
  mkdirSync(userDataDir, { recursive: true })
  chmodSync(userDataDir, 0o755)
  writeFileSync(join(userDataDir, 'cloud'), '')

  const { app, page } = await launchApp({ home })
  await dismissNotice(app, 'cloud service cannot start')
  await page.locator('input[type=email]').waitFor()
  expect(statSync(userDataDir).mode & 0o777).toBe(0o700)
})
