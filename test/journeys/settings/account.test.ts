/** Two people share a computer, and the first deletes her account while one of her recordings waits for the cloud. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { startSoundServer } from '@test/fixtures/sound-server'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn } from '../support/account-steps'
import { launchSignedIn } from '../support/launch-app'
import { readNotes, startMeeting, stopButton, typeNote } from '../support/meeting-steps'

/**
 * Stops after Enter without waiting for an outcome, because the callers expect different ones:
 * first a refusal, then the deletion. The count of 2 has to hold both times, so the meeting held
 * in between must not add to it.
 */
async function askForDeletion(page: Page) {
  await page.locator('[data-nav=settings]').click()
  await page.getByRole('button', { name: 'Delete account' }).click()
  const dialog = page.getByRole('alertdialog', { name: 'Delete your account?' })
  await dialog.getByText('2 recordings on this computer belong to this account').waitFor()
  await dialog.getByRole('textbox').fill('DELETE')
  // Filling the box has left the focus in it, so Enter confirms the dialog from there.
  await page.keyboard.press('Enter')
}

test('an account is deleted only after its meeting is saved; its files stay here, and the next person sees nothing of it', async () => {
  const sound = await startSoundServer()
  sound.microphone.addRoomNoise()
  let files: string[] = []
  const { page, cloud } = await launchSignedIn({
    env: sound.env,
    async prepare({ cloud, account, userDataDir }) {
      // These two values are set in the cloud first. The test can then see them arrive on this
      // computer and later give way to the next person's.
      await cloud.call(account, 'PUT', '/preferences/vocabulary', { terms: ['Lindqvist'] })
      await cloud.call(account, 'PUT', '/notifications/preferences', { summary_style: 'interview' })
      // The request that would bring "Interview" to the cloud gets no answer, so that recording is
      // still waiting when the account is deleted. "Salary round" is marked as local.
      cloud.fail({ kind: 'hang', path: '/transcripts/recover-offline' })
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      const add = (clientStagingId: string, sync_scope: 'local' | 'text') =>
        addLocalRecording(db, userDataDir, account.id, { clientStagingId, title: clientStagingId }, { sync_scope })
      // Two files for each recording, four in all, whose contents are compared before and after.
      files = [add('Salary round', 'local'), add('Interview', 'text')].flatMap(({ jsonPath, audioPath }) => [
        jsonPath,
        audioPath,
      ])
      db.close()
    },
  })
  const settings = () => page.evaluate(() => desktopAPI.settings.getAll())
  // Waits until the account's preferences have reached this computer. Without this, finding the
  // defaults at the end would not prove that anything was cleared.
  await expect.poll(settings).toMatchObject({ custom_vocabulary: '["Lindqvist"]', summary_style: 'interview' })
  const readFiles = () => files.map((path) => readFileSync(path, 'utf8'))
  const before = readFiles()
  const deletions = () => cloud.requestsTo('/account').filter(({ method }) => method === 'DELETE')

  await startMeeting(page, { engine: 'cloud', title: 'Harbour bridge' })
  await typeNote(page, 'Order the larch')
  await askForDeletion(page)
  await page.getByRole('alertdialog', { name: 'Your meeting is not finished' }).waitFor()
  // The refusal has to come before the cloud is asked. A deletion sent at this point would take
  // the account away from under the running meeting.
  expect(deletions()).toEqual([])
  await page.getByRole('button', { name: 'Go to the meeting' }).click()
  await stopButton(page).click()
  // Reading the note back shows that the meeting was saved, which the second attempt needs.
  await readNotes(page, 'Harbour bridge', 'Order the larch')

  await askForDeletion(page)
  await page.getByText('Your account is deleted').waitFor()
  expect(deletions()).toHaveLength(1)
  // Lifted only after the deletion, so that a request which was still held up or is tried again
  // can now get through. The empty table at the end shows that none left a transcript behind.
  cloud.clearFaults()

  await signIn(page, await cloud.createAccount({ name: 'Jonas Weber' }))
  await page.locator('[data-nav=all]').click()
  await page.getByText('Nothing recorded yet').waitFor()
  // The next person starts with an empty dictionary and the default style, not with what the first
  // one had chosen.
  await expect.poll(settings).toMatchObject({ custom_vocabulary: '[]', summary_style: 'auto' })
  expect(readFiles()).toEqual(before)
  expect(cloud.service.store.all('SELECT id FROM transcripts')).toEqual([])
})
