import { chmodSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { signIn } from '../support/account-steps'
import { launchApp } from '../support/launch-app'
import { answerDialog } from '../support/message-box'
import { userDataDirOf } from '../support/running-app'

test('when the store of the service is destroyed, the person is told and signs in to the same account', async () => {
  const home = temporaryFolder()
  const dataDir = join(userDataDirOf(home), 'cloud')
  const cloud = await TestCloud.create(dataDir)
  const mara = await cloud.createAccount()
  await cloud.stop()
  writeFileSync(join(dataDir, 'cloud.db'), 'x'.repeat(9000))

  const { app, page } = await launchApp({ home })
  await answerDialog(app, 'Your account data was repaired', 'OK')
  await signIn(page, mara)
})

test('with a file in place of its folder the window opens and says so; the data folder is made private', async () => {
  const home = temporaryFolder()
  const userDataDir = userDataDirOf(home)
  mkdirSync(userDataDir, { recursive: true })
  chmodSync(userDataDir, 0o755)
  writeFileSync(join(userDataDir, 'cloud'), '')

  const { app, page } = await launchApp({ home })
  await answerDialog(app, 'cloud service cannot start', 'OK')
  await page.locator('input[type=email]').waitFor()
  expect(statSync(userDataDir).mode & 0o777).toBe(0o700)
})
