import { expect, test } from 'vitest'
import { launchSignedIn } from '../support/launch-app'
import { expectAt, failOnPageErrors } from '../support/page-steps'

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

test('a puzzled person finds the article, and sends a question with a picture', async () => {
  const { page } = await launchSignedIn()
  failOnPageErrors(page)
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
  expect(await page.getByLabel('Subject').inputValue()).toBe('A new word pack')
  const picture = { name: 'list.png', mimeType: 'image/png', buffer: Buffer.from(PIXEL, 'base64') }
  await page.locator('input[type=file]').setInputFiles(picture)
  await page.getByRole('button', { name: 'Send' }).click()
  await page.getByRole('heading', { level: 1, name: 'A new word pack' }).waitFor()
  const thumbnail = page.getByRole('button', { name: 'Save list.png' }).locator('img')
  await expect.poll(() => thumbnail.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
})
