/** One account on two computers, each of which adds a word to the dictionary. */
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn } from '../support/account-steps'
import { launchApp, launchSignedIn } from '../support/launch-app'

/**
 * In the order they are added: the account's own word, then one from each computer. The
 * comparisons below depend on this order.
 */
const WORDS = ['Lindqvist', 'larch', 'neap']

async function openDictionary(page: Page): Promise<void> {
  await page.getByRole('link', { name: 'Settings' }).click()
  await page.getByRole('tab', { name: 'Dictionary' }).click()
  // The word from the account must be listed before anything is added, so that both computers
  // start from the same loaded dictionary.
  await page.getByRole('button', { name: 'Remove Lindqvist' }).waitFor()
}

async function addWord(page: Page, word: string): Promise<void> {
  await page.getByRole('textbox', { name: 'A name or word, spelled your way' }).fill(word)
  await page.keyboard.press('Enter')
  // The new word's own button shows that it was taken into the list, so the next step does not run
  // ahead of it.
  await page.getByRole('button', { name: `Remove ${word}` }).waitFor()
}

/**
 * The computer's copy is stored as JSON text, so callers compare it with a string. It is polled
 * because it can lag behind the account.
 */
const copyOn = (page: Page) =>
  expect.poll(async () => (await page.evaluate(() => desktopAPI.settings.getAll())).custom_vocabulary)

test('words that two computers add reach the account and both of them', async () => {
  const { page, cloud, account } = await launchSignedIn({
    prepare: ({ cloud, account }) => cloud.call(account, 'PUT', '/preferences/vocabulary', { terms: ['Lindqvist'] }),
  })
  // A home folder of its own makes this a second computer, while the shared address connects it to
  // the same cloud.
  const other = await launchApp({ apiUrl: cloud.url, home: temporaryFolder() })
  await other.page.locator('input[type=email]').waitFor()
  await signIn(other.page, account)
  // Both dictionaries are open before either word is added. The second computer then adds to a
  // list that lacks "larch", and saving that list as it stands would wipe the word out.
  await openDictionary(page)
  await openDictionary(other.page)

  await addWord(page, 'larch')
  // This computer has not heard of the other's word.
  await addWord(other.page, 'neap')
  // All three words have to be there, so the second addition was joined with the first and did not
  // replace it.
  expect((await cloud.call(account, 'GET', '/preferences/vocabulary')).body).toMatchObject({ terms: WORDS })
  await copyOn(other.page).toBe(JSON.stringify(WORDS))
  // The first computer last knew two words. The reload gives it the occasion to fetch the third.
  await page.reload()
  await copyOn(page).toBe(JSON.stringify(WORDS))
})
