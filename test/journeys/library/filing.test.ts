/** Recordings of the account and of this computer, filed and moved together, with the real service and database. */

import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import type { CollectionPageReply } from '@shared/cloud/collections'
import { seedCollection } from '@test/fixtures/cloud/seeds/collections'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { addLocalRecording } from '@test/fixtures/local-recording'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

const rows = (page: Page) => page.locator('[data-recording-list] [data-row-title]')
/**
 * The exact name keeps "Recording 1" from also matching a longer name that begins the same way.
 */
const tick = (page: Page, name: string) => page.getByRole('checkbox', { name: `Select ${name}`, exact: true }).click()

test('a mixed selection is filed, merged and sent, and nothing of what is kept here reaches the service', async () => {
  // Filled while the account is prepared; the id of the bridge is needed later to ask the service
  // for that collection.
  const ids = { bridge: '', pier: '' }
  const { page, cloud, account } = await launchSignedIn({
    prepare({ cloud, account, userDataDir }) {
      ids.bridge = seedCollection(cloud, account, 'Harbour bridge')
      ids.pier = seedCollection(cloud, account, 'Old pier')
      seedTranscripts(cloud, account, 2)
      const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
      for (const name of ['okapi', 'zebu']) {
        // The animal is part of both the id and the title, so the search at the end finds a
        // request that carries either of them.
        const words = { clientStagingId: `staging-${name}`, title: `About the ${name}` }
        addLocalRecording(db, userDataDir, account.id, words, { sync_scope: 'local' })
      }
      db.close()
    },
  })
  // Gives the names of the collections that a row links to, or an empty list when it is in none.
  const chipsOf = (name: string) =>
    page.locator('[data-library-row]').filter({ hasText: name }).locator('a[href*="/collections/"]').allTextContents()

  await page.locator('[data-nav=all]').click()
  // Two recordings of this computer and one of the account, so one action has to file both kinds.
  for (const name of ['About the okapi', 'About the zebu', 'Recording 1']) await tick(page, name)
  await page.getByRole('button', { name: 'Add to collection', exact: true }).last().click()
  await page.getByRole('button', { name: 'Harbour bridge' }).last().click()
  await expect.poll(() => chipsOf('About the okapi')).toEqual(['Harbour bridge'])
  await expect.poll(() => chipsOf('Recording 1')).toEqual(['Harbour bridge'])
  await page.keyboard.press('Escape')

  // One of them goes to the account, and is found in the collection there.
  await page.getByRole('button', { name: 'Clear the selection' }).click()
  await tick(page, 'About the zebu')
  await page.getByRole('button', { name: 'Sync to cloud' }).click()
  await page.getByRole('radio', { name: /Text only/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Sync to cloud' }).click()
  const filed = async () => {
    // Asks the service itself and not the page, which would also show what is filed on this
    // computer. Sorted, because the order does not matter here.
    const { body } = await cloud.call<CollectionPageReply>(account, 'GET', `/projects/${ids.bridge}`)
    return body.recordings.map(({ fileName }) => fileName).sort()
  }
  // Two rows of this computer become one when the sending is done; the one that stays is the
  // okapi.
  await expect
    .poll(async () => (await page.locator('[data-library-row^="local:"]').count()) === 1, { timeout: 60_000 })
    .toBe(true)
  await page.locator('[data-nav="collections"]').click()
  await page.reload()
  // The okapi is filed in the same collection, but on this computer, so the service does not list
  // it.
  await expect.poll(filed, { timeout: 60_000 }).toEqual(['About the zebu', 'Recording 1'])

  // The other one follows the merge, on this computer.
  await page
    .getByRole('link', { name: /Harbour bridge/ })
    .last()
    .click()
  // In the cloud are the zebu and "Recording 1", on this computer the okapi.
  await page.getByText('2 in the cloud, 1 on this computer').waitFor()
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Merge into …' }).click()
  await page.getByRole('radio', { name: 'Old pier' }).click()
  await page.getByRole('button', { name: 'Merge', exact: true }).click()
  await page.getByRole('heading', { name: 'Old pier' }).waitFor()
  // "Old pier" held nothing before, so the same counts under its heading mean that all three
  // recordings came over, including the one that the service does not know.
  await page.getByText('2 in the cloud, 1 on this computer').waitFor()
  await expect
    .poll(async () => (await rows(page).allTextContents()).sort())
    .toEqual(['About the okapi', 'About the zebu', 'Recording 1'])

  // Each recorded request is searched as a whole. Comparing the matches with an empty list, and
  // not just counting them, makes a failure print the requests in question.
  const told = cloud.requests.filter((request) => JSON.stringify(request).includes('okapi'))
  expect(told).toEqual([])
})
