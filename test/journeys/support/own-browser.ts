/** The person's own browser, in which the pages of the cloud service open. */
import { waitUntil } from '@test/fixtures/wait-until'
import { type Browser, chromium, type Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import { findProgram } from '../../../scripts/find-program.mjs'
import { BROWSER } from '../../../scripts/system-packages.mjs'
import { type Credentials, waitForSignedIn } from './account-steps'
import type { RunningApp } from './running-app'

const browsers = new WeakMap<RunningApp, Promise<Browser>>()

/**
 * Presses something in the application, and opens in a browser what the application hands to the system. Each page has
 * storage of its own.
 */
export async function follow(app: RunningApp, role: 'link' | 'button', name: string): Promise<Page> {
  const openedBefore = app.openedOutside().length
  await (await app.mainPage()).getByRole(role, { name }).click()
  const address = await waitUntil('an address for the browser', () => app.openedOutside()[openedBefore])
  const tab = await (await browserBeside(app)).newPage()
  await tab.goto(address)
  return tab
}

/** It lasts until the end of this test. */
function browserBeside(app: RunningApp): Promise<Browser> {
  const started = browsers.get(app)
  if (started) return started
  const browser = chromium.launch({ executablePath: findProgram(BROWSER.programs) })
  browsers.set(app, browser)
  onTestFinished(async () => (await browser).close())
  return browser
}

export async function submit(tab: Page, fields: Record<string, string>): Promise<void> {
  for (const [label, text] of Object.entries(fields)) await tab.getByLabel(label, { exact: true }).fill(text)
  await tab.keyboard.press('Enter')
}

export function heading(page: Page, name: string): Promise<void> {
  return page.getByRole('heading', { name }).waitFor()
}

/** Ends with the person signed in. */
export async function signUp(app: RunningApp, person: Credentials & { name: string }): Promise<void> {
  const tab = await follow(app, 'button', 'Create an account')
  await submit(tab, { 'Your name': person.name, 'E-mail': person.email, Password: person.password })
  await waitForSignedIn(await app.mainPage())
}

export async function confirmEmail(mailbox: Page): Promise<void> {
  await mailbox.getByRole('link', { name: 'Confirm e-mail' }).first().click()
  await heading(mailbox, 'Your e-mail is confirmed')
}
