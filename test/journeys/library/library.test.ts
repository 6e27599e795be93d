/** The list of recordings in the real application, with the real cloud service and the real database. */

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import type { TestAccount, TestCloud } from '@test/fixtures/cloud'
import { seedSessions } from '@test/fixtures/cloud/seeds/sessions'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { addLocalRecording } from '@test/fixtures/local-recording'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

/**
 * The escaped question mark ties the pattern to the list with its query, so the address of a
 * single recording, such as `/transcripts/7`, does not match.
 */
const LIST = /\/transcripts\?/

/** In the library of a computer that holds one recording of its own, "Notes to self". */
async function arrive(seed: (cloud: TestCloud, account: TestAccount) => unknown) {
  let audioPath = ''
  const launched = await launchSignedIn({
    controlled: true,
    prepare({ cloud, account, userDataDir }) {
      // Runs during the preparation, so a fault that the seed sets is in place before the library
      // is opened.
      seed(cloud, account)
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      const notes = { clientStagingId: 'mine', title: 'Notes to self' }
      audioPath = addLocalRecording(db, userDataDir, account.id, notes, { sync_scope: 'local' }).audioPath
      // Belongs to another account on the same computer. The tests compare whole lists of names,
      // so they would fail if it showed up.
      addLocalRecording(db, userDataDir, 'somebody-else', { clientStagingId: 'theirs', title: 'Not yours' })
      db.close()
    },
  })
  await launched.page.locator('[data-nav=all]').click()
  return { ...launched, audioPath }
}

const rows = (page: Page) => page.locator('[data-recording-list] [data-row-title]')
/**
 * Gives a polling expectation and not a list: await the matcher on it, which reads the titles
 * again until they fit, order included.
 */
const names = (page: Page) => expect.poll(() => rows(page).allTextContents())
const focusedName = (page: Page) => expect.poll(() => page.locator('[data-row-title]:focus').allTextContents())

test('cloud and computer make one list that is true in every view, and stays when the cloud is slow or away', async () => {
  // Markup that would load an image and change the title of the window if it were inserted as
  // HTML, followed by 5000 characters of text.
  const title = `<img src=x onerror="document.title='owned'"> <b>${'long '.repeat(1000)}</b>`
  let release = () => {}
  const { page, cloud } = await arrive((cloud, account) => {
    seedTranscripts(cloud, account, [{ name: 'Stand-up' }, { name: title, sourceType: 'upload' }])
    seedSessions(cloud, account, 1)
    // The list request hangs until the returned function is called, which leaves time to look at
    // the page before the cloud answers.
    release = cloud.fail({ kind: 'hang', path: LIST })
  })
  await names(page).toEqual(['Notes to self'])
  release()
  await names(page).toEqual(['Notes to self', 'Stand-up', title.slice(0, 300)])
  // The two seeded transcripts and the one of this computer; the session still being transcribed
  // is not part of the count.
  await page.getByRole('main').getByText('2 recordings, plus 1 only on this computer').waitFor()
  await page.locator('[data-library-row^="session:"]').getByText('Being transcribed').waitFor()
  // No overflow means that the long title does not widen the list, and no image in the page means
  // that the markup stayed text.
  const overflow = await page.locator('[data-recording-list]').evaluate((list) => list.scrollWidth - list.clientWidth)
  expect([overflow, await page.locator('main img').count()]).toEqual([0, 0])
  // Two transcripts and one session. Waiting for them here matters, because the steps without a
  // working cloud rely on what was stored.
  await expect.poll(() => page.evaluate(async () => (await desktopAPI.cache.getSessions()).length)).toBe(3)

  await page.locator('[data-nav=meetings]').click()
  // The long title is missing from this view, as it was seeded with the source type 'upload'.
  await names(page).toEqual(['Notes to self', 'Stand-up'])
  await rows(page).getByText('Stand-up').click()
  await page.getByText('Shall we move the launch?').waitFor()
  // Kept to open the same transcript again when the cloud has been stopped.
  const reader = page.url()

  await page.locator('[data-nav=local]').click()
  await names(page).toEqual(['Notes to self'])
  await rows(page).click()
  await page.getByText('Hello there.').waitFor()
  expect(cloud.requestsTo('mine')).toEqual([])

  // A cloud that talks nonsense or is away hides nothing that this computer knows.
  const known = ['Notes to self', 'Stand-up', title.slice(0, 300)]
  await page.locator('[data-nav=all]').click()
  const notice = page.getByText('The cloud did not answer.')
  // Valid JSON of the wrong shape, which has to count as no answer at all.
  cloud.fail({ kind: 'nonsense', path: LIST, body: '{"transcripts":[{"id":7}],"nextCursor":null}' })
  await page.reload()
  await notice.waitFor()
  await names(page).toEqual(known)
  const message = 'no "Online" beside the notice'
  await expect.poll(() => page.locator('[data-online-status]').count(), { message }).toBe(0)
  cloud.clearFaults()
  await page.getByRole('button', { name: 'Try again' }).click()
  await notice.waitFor({ state: 'detached' })

  await cloud.stop()
  await page.reload()
  await notice.waitFor()
  await names(page).toEqual(known)
  await page.goto(reader)
  await page.getByText('Shall we move the launch?').waitFor()
})

test('a long list is walked by keyboard, and Back returns to the same place', async () => {
  const { page } = await arrive((cloud, account) => seedTranscripts(cloud, account, 450))
  await page.getByRole('main').getByText('450 recordings, plus').waitFor()
  // With 451 recordings in the list, fewer than 40 rows exist in the page at a time, so rows
  // cannot be counted to learn its length.
  expect(await rows(page).count()).toBeLessThan(40)

  await rows(page).first().focus()
  // "Notes to self" stands first, before "Recording 1" to "Recording 450". The page key moves
  // eight rows here, from 1 to 9.
  for (const [key, name] of [
    ['ArrowDown', 'Recording 1'],
    ['PageDown', 'Recording 9'],
    ['Home', 'Notes to self'],
    ['End', 'Recording 450'],
    ['ArrowUp', 'Recording 449'],
  ] as const) {
    await page.keyboard.press(key)
    // The focus is awaited after each key, since the next key starts from the row that has it.
    await focusedName(page).toEqual([name])
  }
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Recording 449' }).waitFor()
  await page.goBack()
  await names(page).toContain('Recording 445')
  await focusedName(page).toEqual(['Recording 449'])
})

test('recordings go to the trash where they live, come back, and one kept here can go for good', async () => {
  let firstSession = ''
  const { app, page, cloud, audioPath } = await arrive((cloud, account) => {
    // The id of the first seeded recording, used below to make the service refuse exactly that
    // one.
    firstSession = String(seedTranscripts(cloud, account, 2)[0]?.sessionId)
  })
  const other = await app.openWindow('/transcripts')
  for (const window of [page, other]) await names(window).toEqual(['Notes to self', 'Recording 1', 'Recording 2'])
  // Waits until the dialog is gone, so that the next key or click does not land in it.
  const answer = async (name: string) => {
    await page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()
    await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  }

  await page.bringToFront()
  await rows(page).first().press('Delete')
  await answer('Cancel')
  await focusedName(page).toEqual(['Notes to self'])
  // Sent to whatever has the focus, which works because cancelling gave it back to the row.
  await page.keyboard.press('Delete')
  await answer('Move to trash')
  await focusedName(page).toEqual(['Recording 1'])

  // Two are ticked by keyboard, and the service refuses the first, whichever request comes first.
  cloud.fail({ kind: 'status', status: 503, method: 'DELETE', path: firstSession, times: 1 })
  // Space ticks "Recording 1", the arrow moves on to "Recording 2", and Shift+Space adds that one.
  for (const key of ['Space', 'ArrowDown', 'Shift+Space']) await page.keyboard.press(key)
  await page.getByText('2 selected').waitFor()
  await page.getByRole('button', { name: 'Move to trash' }).click()
  await answer('Move to trash')
  // One of the two requests was refused, and its recording stays both listed and selected, ready
  // for another try.
  await page.getByText('1 recording could not be moved. Please try again.').waitFor()
  await page.getByText('1 selected').waitFor()
  for (const window of [page, other]) await names(window).toEqual(['Recording 1'])

  await page.getByRole('link', { name: 'Trash' }).click()
  const row = (name: string) => page.getByRole('main').getByRole('listitem').filter({ hasText: name })
  await row('Recording 2').getByRole('button', { name: 'Restore' }).click()
  await row('Recording 2').waitFor({ state: 'detached' })
  // The trash keeps the audio file; it goes when the recording is deleted forever.
  expect(existsSync(audioPath)).toBe(true)
  await row('Notes to self').getByRole('button', { name: 'Delete Notes to self forever' }).click()
  await answer('Delete forever')
  await page.getByText('The trash is empty').waitFor()
  expect(existsSync(audioPath)).toBe(false)
  // The second window follows without a reload: "Recording 2" is back and the deleted one is gone.
  await names(other).toEqual(['Recording 1', 'Recording 2'])
  // What the trash of the account has deleted for good would have gone here too.
  await expect.poll(() => cloud.requestsTo('/sessions/emptied')).not.toEqual([])
})

test('with nothing to show, a failure is told as one and an empty library as empty', async () => {
  const { page, cloud } = await launchSignedIn({
    // Set during the preparation, so no earlier answer exists that the page could show instead of
    // the error.
    prepare: ({ cloud }) => void cloud.fail({ kind: 'status', status: 503, path: LIST }),
  })
  await page.locator('[data-nav=all]').click()
  await page.getByRole('heading', { name: "Couldn't load your recordings" }).waitFor()
  cloud.clearFaults()
  await page.getByRole('button', { name: 'Try again' }).click()
  // The account is just as empty as before; what differs is that the service has now said so.
  await page.getByRole('heading', { name: 'Nothing recorded yet' }).waitFor()
})
