/** A recording that was kept on one computer is read by a colleague, who takes it off the own list again. */
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { getMeetingNotes, saveMeetingNotes } from '@main/database/meetings/meeting-notes'
import { openAndMigrate } from '@main/database/open'
import type { Db } from '@main/database/statements'
import type { TranscriptsPage } from '@shared/cloud/transcripts'
import { addLocalRecording } from '@test/fixtures/local-recording'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { signIn } from '../support/account-steps'
import { launchApp, launchSignedIn } from '../support/launch-app'

/**
 * For the steps that wait on an upload. Other waits in this file keep their defaults.
 */
const SLOWLY = { timeout: 60_000 }
/**
 * Notes of a recording that is not in the cloud yet are kept under its staging id behind a prefix.
 * The last part must equal the `clientStagingId` used below.
 */
const KEY = 'local-staging:harbour'
const TYPED = '- Ask the harbour master'
const WRITE_UP = '<!--ai-start-->\nThe bridge opens in May.\n<!--ai-end-->'
/**
 * The key repeats the typed line word for word, which ties the time to that line.
 */
const LINE_TIMES = JSON.stringify({ '- Ask the harbour master': 12 })

/**
 * Waiting for the tab makes sure that the recording itself is open before a caller looks for its
 * buttons.
 */
async function open(page: Page, title: string) {
  await page.locator('[data-nav=all]').click()
  await page.locator('[data-recording-list] a').getByText(title).click()
  await page.getByRole('tab', { name: 'Transcript' }).waitFor()
}

/**
 * Returns the items in the order of the menu, so a caller can check both which there are and how
 * they are arranged.
 */
function listMoreActions(page: Page) {
  return page
    .locator('[data-menu-item]')
    .evaluateAll((items) => items.map((item) => item.getAttribute('data-menu-item')))
}

test('a recording goes to the cloud with its notes and to a colleague, who removes it from the own list only', async () => {
  let db!: Db
  const { page, cloud, account } = await launchSignedIn({
    prepare({ account, userDataDir }) {
      db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      // The connection stays open for the whole test, because the stored notes are read again at
      // the very end.
      onTestFinished(() => void db.close())
      const talk = { clientStagingId: 'harbour', title: 'Harbour' }
      // Starts as 'local', so nothing but the button below sends it.
      addLocalRecording(db, userDataDir, account.id, talk, { sync_scope: 'local' })
      saveMeetingNotes(db, KEY, { rawContent: TYPED, enhancedContent: WRITE_UP, lineTimesJson: LINE_TIMES })
    },
  })
  const colleague = await cloud.createAccount({ name: 'Jonas Weber' })
  await open(page, 'Harbour')
  await page.getByRole('button', { name: 'Sync to cloud' }).click()
  // The dialog's button has the same name as the one that opened it, so the search is limited to
  // the dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sync to cloud' }).click()
  await page.getByText('The recording is in the cloud').waitFor(SLOWLY)

  const [{ id = '' } = {}] = (await cloud.call<TranscriptsPage>(account, 'GET', '/transcripts')).body.transcripts
  // Reads as the owner, and is used before and after the colleague's removal to compare the two
  // states.
  const read = async (path: string) => (await cloud.call(account, 'GET', `/transcripts/${id}${path}`)).body
  const notes = { contentMarkdown: TYPED, enhancedContent: WRITE_UP }
  // Typed notes and write-up were saved under the local key before the upload, and both must have
  // gone along.
  expect(await read('/notes')).toMatchObject({ notes })

  await page.getByRole('button', { name: 'Share', exact: true }).click()
  await page.getByLabel('E-mail addresses').fill(colleague.email)
  await page.getByRole('button', { name: 'Invite' }).click()
  await page.getByText('Can read').waitFor()

  // The colleague gets an empty home folder, so the recording can reach this window only through
  // the share.
  const { page: theirs } = await launchApp({ home: temporaryFolder(), apiUrl: cloud.url })
  await signIn(theirs, colleague)
  await open(theirs, 'Harbour')
  // `count` does not wait, so it relies on `open` having seen the recording loaded. Too early, it
  // would find 0 for the wrong reason.
  expect(await theirs.getByRole('button', { name: /^(Share|Rename|Sync to cloud)$/ }).count()).toBe(0)
  await theirs.getByRole('button', { name: 'More actions' }).click()
  // The exact list also rules out the owner's actions, which would otherwise go unnoticed as extra
  // items.
  await expect
    .poll(() => listMoreActions(theirs))
    .toEqual(['find', 'transcript', 'media', 'shortcuts', 'remove-shared'])
  await theirs.locator('[data-menu-item=remove-shared]').click()
  await theirs.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await theirs.getByText('Removed from your list').waitFor()
  // The message alone does not prove the removal, so the entry itself must leave the list.
  await theirs.locator('[data-recording-list] a').getByText('Harbour').waitFor({ state: 'detached' })

  // The log covers both computers. A single DELETE, on `remove-me`, shows that the recording
  // itself was not deleted.
  const deletes = cloud.requests.filter(({ method }) => method === 'DELETE')
  expect(deletes.map(({ path }) => path)).toEqual([expect.stringMatching(`/transcripts/${id}/sharing/remove-me$`)])
  // The owner still has the transcript with its text, and the notes are as they were before the
  // share.
  expect(await read('')).toMatchObject({ transcript: { isOwner: true, fullText: 'Hello there.' } })
  expect(await read('/notes')).toMatchObject({ notes })
  // The upload may leave the notes under the staging key or move them to the cloud's id. Either is
  // accepted, and the first row found is checked.
  const stored = [getMeetingNotes(db, KEY), getMeetingNotes(db, id)]
  // The line times were not part of the check on the cloud's notes, so this is where their
  // survival is shown.
  expect(stored.find((row) => row)).toMatchObject({ raw_content: TYPED, line_times_json: LINE_TIMES })
})
