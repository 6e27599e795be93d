/** Look, theme and language, chosen in Settings of the real application. */
import { startTestCloud } from '@test/fixtures/cloud'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn, signOut, waitForSignedIn } from '../support/account-steps'
import { launchApp } from '../support/launch-app'

declare global {
  /** The root's look in each frame that was drawn, without repeats. */
  var paintedLooks: Set<string | undefined>
}

const rootOf = (page: Page) =>
  expect.poll(() =>
    page.evaluate(() => {
      const { dataset, lang, dir } = document.documentElement
      return { look: dataset.look, lang, dir }
    }),
  )

async function arrive() {
  const cloud = await startTestCloud()
  const computer = { apiUrl: cloud.url, home: temporaryFolder() }
  const { app, page } = await launchApp(computer)
  await page.locator('input[type=email]').waitFor()
  await signIn(page, await cloud.createAccount())
  await page.getByRole('link', { name: 'Settings' }).click()

  await page.getByRole('tab', { name: 'Appearance' }).click()
  await page.getByRole('radio', { name: 'Dark', exact: true }).click()
  const saved = page.waitForResponse((reply) => reply.request().method() === 'PATCH')
  await page.getByRole('radio', { name: 'Midnight' }).click()
  await saved
  await rootOf(page).toMatchObject({ look: 'midnight' })
  return { app, page, cloud, computer }
}

test('theme and look outlive a kill, and the next person on the computer gets a look of their own', async () => {
  const { app, cloud, computer } = await arrive()
  await app.kill()

  const { page } = await launchApp(computer)
  await waitForSignedIn(page)
  await rootOf(page).toMatchObject({ look: 'midnight' })

  await signOut(page)
  await signIn(page, await cloud.createAccount({ email: 'jonas@example.com' }))
  await rootOf(page).toMatchObject({ look: 'graphite' })
})

test('a page that loads again draws no frame in another look, and comes back in the chosen language', async () => {
  const { page } = await arrive()
  await page.evaluate(() => localStorage.setItem('quorvel_test_languages', '1'))
  await page.reload()
  await waitForSignedIn(page)
  await page.getByRole('tab', { name: 'General' }).click()
  await page.getByRole('combobox', { name: 'App language' }).click()
  const saved = page.waitForResponse(
    (reply) => reply.request().method() === 'PUT' && reply.url().endsWith('ui-language'),
  )
  await page.getByRole('option', { name: 'العربية' }).click()
  await saved
  await rootOf(page).toEqual({ look: 'midnight', lang: 'ar', dir: 'rtl' })

  await page.addInitScript(() => {
    globalThis.paintedLooks = new Set()
    requestAnimationFrame(function note() {
      paintedLooks.add(document.documentElement.dataset.look)
      requestAnimationFrame(note)
    })
  })
  await page.reload()
  await waitForSignedIn(page)
  await rootOf(page).toEqual({ look: 'midnight', lang: 'ar', dir: 'rtl' })
  expect(await page.evaluate(() => [...paintedLooks])).toEqual(['midnight'])
})
