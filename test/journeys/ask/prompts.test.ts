/*
 * Drives the signed-in application through a round trip of prompts: two are made in the page,
 * exported to a file, deleted, and imported again from that file. The first is made of separate
 * fields, the second is one whole text with a placeholder. Both must be gone before the import,
 * since a leftover would let the test pass without the file. The final check asks the cloud and
 * not the page, so it sees what was stored.
 */
import { join } from 'node:path'
import type { PromptsReply } from '@shared/cloud/prompts'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

/**
 * Playwright matches part of a name unless told to be exact, so a longer name that contains the
 * word would match as well.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const prompt = (page: Page, name: string) => page.getByRole('list', { name: 'Prompts' }).getByRole('link', { name })

async function choose(page: Page, entry: string): Promise<void> {
  await button(page, 'More').click()
  await page.getByRole('menuitem', { name: entry }).click()
}

test('prompts of both kinds come back from the file that they were exported to', async () => {
  const { page, cloud, account } = await launchSignedIn()
  await page.evaluate(() => {
    location.hash = '/ask/prompts'
  })
  // A click fails when several elements match, hence first() here. Once a prompt is saved, the
  // same name must match a single button.
  await button(page, 'New prompt').first().click()
  await page.getByLabel('Title').fill('Risks')
  await page.getByLabel('Command').fill('risks')
  await page.getByLabel('Description').fill('For the board')
  await page.getByLabel('Task').fill('List the risks.')
  await button(page, 'Save').click()
  await button(page, 'New prompt').click()
  await page.getByLabel('Title').fill('Twice')
  await page.getByLabel('Command').fill('twice')
  await page.getByRole('radio', { name: 'As one text' }).click()
  await page.getByLabel('The whole prompt').fill('Say {{INPUT}} twice.')
  await button(page, 'Save').click()

  await prompt(page, 'Risks').click()
  await button(page, 'Edit').click()
  await page.getByLabel('Description').clear()
  await button(page, 'Save').click()
  // The old description has to leave the page before the export, so that the file is made after
  // the change.
  await page.getByText('For the board').waitFor({ state: 'detached' })

  // The wait starts before the click and is awaited after it, so that a quick download is not
  // missed.
  const downloaded = page.waitForEvent('download')
  await choose(page, 'Export')
  const file = join(temporaryFolder(), 'prompts.json')
  await (await downloaded).saveAs(file)
  for (const name of ['Risks', 'Twice']) {
    await prompt(page, name).click()
    await button(page, 'Delete').click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
    await prompt(page, name).waitFor({ state: 'detached' })
  }
  await page.getByRole('heading', { name: 'No prompts yet' }).waitFor()

  await choose(page, 'Import')
  await page.getByLabel('Choose a file').setInputFiles(file)
  await page.getByRole('dialog').getByRole('button', { name: 'Import' }).click()
  await prompt(page, 'Twice').waitFor()
  const { prompts } = (await cloud.call<PromptsReply>(account, 'GET', '/prompts')).body
  // Arrays must agree in length and order, so exactly two prompts came back, and the cleared
  // description is still empty.
  expect(prompts).toMatchObject([
    { name: 'risks', description: '', task: 'List the risks.' },
    { name: 'twice', templateRaw: 'Say {{INPUT}} twice.' },
  ])
})
