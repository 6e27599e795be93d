/*
 * Damages the data folder before the application starts, then checks that the window still opens,
 * that a dialog tells what happened and that the person can go on. Both tests prepare a temporary
 * home and derive the profile from it with userDataDirOf, so the damage lies where launchApp will
 * look. One ruins the store of the service beside an intact local database, the other puts a plain
 * file where the folder of the service belongs. All of it has to be in place before the launch.
 */
import { chmodSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { upsertLocalAudioPath } from '@main/database/local/audio-paths'
import { openAndMigrate } from '@main/database/open'
import { execute } from '@main/database/statements'
import { asStagingId, asUserId } from '@shared/ids'
import { TestCloud } from '@test/fixtures/cloud/test-cloud'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { signIn } from '../support/account-steps'
import { launchApp } from '../support/launch-app'
import { answerDialog } from '../support/message-box'
import { userDataDirOf } from '../support/running-app'

test('when the store of the service is destroyed, the person is told, signs in to the same account, and has what is here', async () => {
  const home = temporaryFolder()
  const userDataDir = userDataDirOf(home)
  const dataDir = join(userDataDir, 'cloud')
  // A real service creates the account and is stopped before its store is overwritten, so it
  // cannot write over the damage.
  const cloud = await TestCloud.create(dataDir)
  const mara = await cloud.createAccount()
  await cloud.stop()
  writeFileSync(join(dataDir, 'cloud.db'), 'x'.repeat(9000))
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  const talk = { clientStagingId: asStagingId('talk'), title: 'Budget' }
  // The recording is filed under the id of the account, so it shows up later only if the repaired
  // service signs her in with that same id.
  const { audioPath } = addLocalRecording(db, userDataDir, mara.id, talk)
  upsertLocalAudioPath(db, asUserId(mara.id), 'its-id-in-the-account', audioPath)
  execute(db, 'DELETE FROM offline_pending_sync')
  // With the pending entry deleted and the path made to look very old, the recording is neither
  // waiting for an upload nor new, and must still be listed.
  execute(db, 'UPDATE local_audio_paths SET created_at = 1')
  db.close()

  const { app, page } = await launchApp({ home })
  await answerDialog(app, 'Your account data was repaired', 'OK')
  await signIn(page, mara)
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list]').getByRole('link', { name: 'Budget' }).waitFor()
})

test('with a file in place of its folder the window opens and says so; the data folder is made private', async () => {
  const home = temporaryFolder()
  const userDataDir = userDataDirOf(home)
  mkdirSync(userDataDir, { recursive: true })
  // The mode given to mkdir is limited by the umask, while chmod sets exactly 755, so the later
  // change to 700 is certain to be the application's work.
  chmodSync(userDataDir, 0o755)
  writeFileSync(join(userDataDir, 'cloud'), '')

  const { app, page } = await launchApp({ home })
  await answerDialog(app, 'cloud service cannot start', 'OK')
  await page.locator('input[type=email]').waitFor()
  // The mask drops the bits for the file type and leaves the permissions.
  expect(statSync(userDataDir).mode & 0o777).toBe(0o700)
})
