/** Look, theme and language, chosen in Settings of the real application. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn, waitForSignedIn } from '../support/account-steps'
import { launchApp, launchSignedIn } from '../support/launch-app'

declare global {
  /** The root's look in each frame that was drawn, without repeats. */
  var paintedLooks: Set<string | undefined>
}

/**
 * Returns an assertion that is still open. The matcher a caller adds is tried again with fresh
 * values until it fits, so the root may change a little after the click.
 */
const rootOf = (page: Page) =>
  expect.poll(() =>
    page.evaluate(() => {
      const { dataset, lang, dir } = document.documentElement
      return { look: dataset.look, lang, dir }
    }),
  )

test('the look outlives a kill, shows from the first frame, and is left to the person who chose it; so is the language', async () => {
  const { app, page: first, cloud, computer } = await launchSignedIn()
  await first.getByRole('link', { name: 'Settings' }).click()
  await first.getByRole('tab', { name: 'Appearance' }).click()
  await first.getByRole('radio', { name: 'Dark', exact: true }).click()
  // The wait is set up before the click, as a quick answer would otherwise be missed. It is
  // awaited before the kill, so the choice has reached the account by then.
  const lookSaved = first.waitForResponse((reply) => reply.request().method() === 'PATCH')
  await first.getByRole('radio', { name: 'Midnight' }).click()
  await lookSaved
  await rootOf(first).toMatchObject({ look: 'midnight' })
  await app.kill()

  const { page } = await launchApp(computer)
  await waitForSignedIn(page)
  await rootOf(page).toMatchObject({ look: 'midnight' })
  await page.getByRole('link', { name: 'Settings' }).click()
  await page.getByRole('tab', { name: 'General' }).click()
  await page.getByRole('combobox', { name: 'App language' }).click()
  // The method alone could match another save, so the address is checked too.
  const languageSaved = page.waitForResponse(
    (reply) => reply.request().method() === 'PUT' && reply.url().endsWith('ui-language'),
  )
  await page.getByRole('option', { name: 'العربية' }).click()
  await languageSaved
  await rootOf(page).toEqual({ look: 'midnight', lang: 'ar', dir: 'rtl' })

  // An init script runs on each later load before the page's own scripts. It therefore takes
  // effect with the reload below and sees the very first frames.
  await page.addInitScript(() => {
    globalThis.paintedLooks = new Set()
    // The function asks for the next frame each time it runs, so it goes on for the life of the
    // page. A frame without a look adds undefined to the set.
    requestAnimationFrame(function note() {
      paintedLooks.add(document.documentElement.dataset.look)
      requestAnimationFrame(note)
    })
  })
  await page.reload()
  await waitForSignedIn(page)
  await rootOf(page).toEqual({ look: 'midnight', lang: 'ar', dir: 'rtl' })
  // One entry means that neither a bare page nor another look was seen in any frame, not even
  // briefly.
  expect(await page.evaluate(() => [...paintedLooks])).toEqual(['midnight'])

  await page.locator('[data-user-menu]').click()
  // In whatever language, Quit is below it.
  await page.getByRole('menuitem').nth(-2).click()
  await signIn(page, await cloud.createAccount({ email: 'jonas@example.com' }))
  // The new account has chosen nothing, so it gets the default look and not the one left by the
  // person before.
  await rootOf(page).toMatchObject({ look: 'graphite' })
})
