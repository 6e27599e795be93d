/*
 * Opens the list of recordings, searches it with find in page, and follows the count as the search
 * steps, changes and closes. The count is polled, because it is updated after the key press.
 */
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'

import { expectFocused, failOnPageErrors } from '../support/page-steps'

test('find in page counts what is on the page and never its own field', async () => {
  const { page } = await launchSignedIn({
    // Larch one gives one hit and Larch, larch gives two, which makes 3. The word typed into the
    // search field would be a fourth.
    prepare: ({ cloud, account }) =>
      seedTranscripts(cloud, account, [{ name: 'Larch one' }, { name: 'Pine' }, { name: 'Larch, larch' }]),
  })
  failOnPageErrors(page)
  const count = () => expect.poll(() => page.getByRole('search').locator('output').getAttribute('data-count'))
  await page.keyboard.press('Control+2')
  await page.locator('[data-recording-list]').getByText('Larch one').waitFor()

  await page.keyboard.press('Control+f')
  await page.keyboard.type('larch')
  await count().toBe('1 of 3')
  // Stepping wraps round: Enter goes from 3 to 1, and Shift+Enter from 1 back to 3.
  const steps = [
    ['Enter', 2],
    ['Enter', 3],
    ['Enter', 1],
    ['Shift+Enter', 3],
  ] as const
  for (const [key, current] of steps) {
    await page.keyboard.press(key)
    await count().toBe(`${current} of 3`)
  }

  await page.keyboard.type('es')
  await count().toBe('0 of 0')
  await page.getByRole('textbox', { name: 'Find on this page' }).fill('pine')
  await count().toBe('1 of 1')
  await page.keyboard.press('Escape')
  await expectFocused(page).toBe('All recordings')
  await expect.poll(() => page.evaluate(() => CSS.highlights.size)).toBe(0)
})
