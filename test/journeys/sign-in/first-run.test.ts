/** A newcomer's first day, with nothing but the application and the cloud service that it starts itself. */
import { findTrayIcon, startPanel } from '@test/fixtures/desktop/panel'
import { startDesktopSession } from '@test/fixtures/desktop/session'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { waitForSignedIn } from '../support/account-steps'
import { launchApp, spawnApp } from '../support/launch-app'
import { signUp } from '../support/own-browser'
import type { AppOptions, RunningApp } from '../support/running-app'

const MARA = { name: 'Mara Lindqvist', email: 'mara@example.com', password: 'correct horse battery' }

/**
 * Leaves an account with a look and a language that the service has confirmed. Labels are Swedish
 * from here on, which is why the later steps look for Swedish names.
 */
async function settleIn(computer: AppOptions) {
  const { app, page } = await launchApp(computer)
  await signUp(app, MARA)

  await page.getByRole('link', { name: 'Settings' }).click()
  await page.getByRole('tab', { name: 'Appearance' }).click()
  await page.getByRole('radio', { name: 'Dark', exact: true }).click()
  // The wait for the reply is set up before the click. The other way round, a quick reply could
  // pass unseen and the wait would run out.
  await Promise.all([
    savedOnAccount(page, 'PATCH', '/ai/preferences'),
    page.getByRole('radio', { name: 'Midnight' }).click(),
  ])
  await page.getByRole('tab', { name: 'General' }).click()
  await page.getByRole('combobox', { name: 'App language' }).click()
  await Promise.all([
    savedOnAccount(page, 'PUT', '/ui-language'),
    page.getByRole('option', { name: 'Svenska' }).click(),
  ])
  return { app, page }
}

/** The answer about the AI consent is sent in the background, and may be as late. */
function savedOnAccount(page: Page, method: string, path: string) {
  // A failed save does not count, since the reply must be ok. The test then times out here instead
  // of failing later for a reason that is harder to see.
  return page.waitForResponse(
    (reply) => reply.request().method() === method && reply.url().endsWith(path) && reply.ok(),
  )
}

/**
 * The counterpart of settleIn: it signs in nobody and sets nothing, so whatever it finds was kept
 * from before. The look and the language are polled because they may be applied after the window
 * is there.
 */
async function comeBack(computer: AppOptions): Promise<RunningApp> {
  const { app, page } = await launchApp(computer)
  await waitForSignedIn(page)
  await page.locator('[data-user-menu]').getByText(MARA.name).waitFor()
  await expect.poll(() => page.locator('html').getAttribute('data-look')).toBe('midnight')
  await page.getByRole('link', { name: 'Inställningar' }).click()
  await expect.poll(() => page.getByRole('combobox', { name: 'Appens språk' }).textContent()).toContain('Svenska')
  return app
}

test('on a desktop: an account, a look and a language, to the tray and back, quit, and all is as it was', async () => {
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const session = await startDesktopSession(display)
  await startPanel(session)
  const computer = { home: temporaryFolder(), display, env: session.env }
  const windows = async () => (await display.run('wmctrl', '-lG')).split('\n').filter((line) => /Quorvel/.test(line))
  // Takes columns three to six, the place and the size: "0x1 0 10 20 1600 860 host Quorvel"
  // becomes "10 20 1600 860".
  const places = async () => (await windows()).map((line) => line.split(/\s+/).slice(2, 6).join(' '))

  const { app, page } = await settleIn(computer)
  await page.evaluate(() => desktopAPI.window.snap('full'))
  // The list must hold exactly one window, and it must be 1600 wide. Polling gives the window
  // manager time to move it.
  await expect.poll(places).toEqual([expect.stringMatching(/ 1600 \d+$/)])
  const placesBefore = await places()
  const tray = await findTrayIcon(session)
  await page.getByRole('button', { name: 'Stäng fönstret' }).click()
  await expect.poll(windows).toEqual([])

  // The first process still runs without a window. A second start hands over to it and ends with
  // 0, and the window returns to where it was.
  expect(await spawnApp(computer).exited).toBe(0)
  await expect.poll(places).toEqual(placesBefore)
  await tray.click('Avsluta')
  // This is the exit of the first process, which has lived through the closed window and the
  // second start.
  expect(await app.exited).toBe(0)

  await comeBack(computer)
  await expect.poll(places).toEqual(placesBefore)
})

test('without a screen: the same day, with kill -9 right after the choices and at any moment of a start', async () => {
  const computer = { home: temporaryFolder() }
  const { app, page } = await settleIn(computer)
  await page.evaluate(() => desktopAPI.window.close())
  // An exit with 0 shows that the first process outlived its closed window. It is killed right
  // after, with no chance to save anything on the way out.
  expect(await spawnApp(computer).exited).toBe(0)
  await app.kill()

  // The delays spread the kills over different stages of a start. Each kill is awaited, so the
  // next process does not meet one that is still running.
  for (const afterMs of [100, 250, 400, 600, 900, 1300]) {
    const starting = spawnApp(computer)
    await new Promise((resolve) => setTimeout(resolve, afterMs))
    await starting.kill()
  }

  // The first return follows the kills, the second a proper quit, and both must find the same
  // state.
  const again = await comeBack(computer)
  expect(await again.quit()).toBe(0)
  await comeBack(computer)
})
