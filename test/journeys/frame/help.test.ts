/*
 * Follows one person through the application in a single session: find in page on the recordings,
 * then the help articles, then a question to support with a picture attached. Each part starts
 * from the page on which the last one ended, so a failure early on stops the rest. Page errors are
 * made to fail the test from the start.
 */
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectAt, expectFocused, failOnPageErrors } from '../support/page-steps'

/**
 * Uploaded below as list.png and expected back as an image one pixel wide.
 */
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test('find in page counts what is on the page; a puzzled person finds the article, and sends a question with a picture', async () => {
  const { page } = await launchSignedIn({
    prepare: ({ cloud, account }) =>
      seedTranscripts(cloud, account, [{ name: 'Larch one' }, { name: 'Pine' }, { name: 'Larch, larch' }]),
  })
  failOnPageErrors(page)
  // Returns a fresh polling expectation at each call, since the count follows the keys with a
  // delay.
  const count = () => expect.poll(() => page.getByRole('search').locator('output').getAttribute('data-count'))
  await page.keyboard.press('Control+2')
  await page.locator('[data-recording-list]').getByText('Larch one').waitFor()

  await page.keyboard.press('Control+f')
  await page.keyboard.type('larch')
  // Three hits come from two names, and the field that holds the same word adds none.
  await count().toBe('1 of 3')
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

  // The field now reads larches, which no recording contains.
  await page.keyboard.type('es')
  await count().toBe('0 of 0')
  await page.getByRole('textbox', { name: 'Find on this page' }).fill('pine')
  await count().toBe('1 of 1')
  await page.keyboard.press('Escape')
  await expectFocused(page).toBe('All recordings')
  // The hits are marked through the browser's highlight registry, which has to be empty once the
  // search is closed.
  await expect.poll(() => page.evaluate(() => CSS.highlights.size)).toBe(0)

  await page.locator('[data-nav=settings]').click()
  await page.locator('[data-nav=help]').click()
  await page.getByRole('dialog', { name: 'Help' }).getByRole('link', { name: 'Read more' }).click()
  await page.getByRole('heading', { level: 1, name: 'Find help' }).waitFor()
  await page.getByRole('link', { name: 'All articles' }).click()
  await page.getByRole('searchbox').fill('name dictionary')
  await page.getByRole('link', { name: 'When a name is written wrongly' }).click()
  await page.getByText('Words by subject').waitFor()

  await page.locator('[data-nav=settings]').click()
  await page.getByRole('tab', { name: 'Dictionary' }).click()
  await page.getByRole('link', { name: 'Ask for a pack' }).click()
  await expectAt(page, '/support', 'New question')
  // The link from the dictionary brings its own subject along, so the person need not type one.
  expect(await page.getByLabel('Subject').inputValue()).toBe('A new word pack')
  const picture = { name: 'list.png', mimeType: 'image/png', buffer: Buffer.from(PIXEL, 'base64') }
  await page.locator('input[type=file]').setInputFiles(picture)
  await page.getByRole('button', { name: 'Send' }).click()
  await page.getByRole('heading', { level: 1, name: 'A new word pack' }).waitFor()
  const thumbnail = page.getByRole('button', { name: 'Save list.png' }).locator('img')
  // naturalWidth is 0 until an image has loaded, so 1 proves that the picture itself came back and
  // not just its name.
  await expect.poll(() => thumbnail.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
})
