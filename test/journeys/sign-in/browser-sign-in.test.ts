/** The roads into the application that lead through the person's own browser and the service that it starts itself. */
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn, signOut, submitSignIn, waitForSignedIn } from '../support/account-steps'
import { launchApp } from '../support/launch-app'
import { confirmEmail, follow, heading, signUp, submit } from '../support/own-browser'

const MARA = { name: 'Mara Lindqvist', email: 'mara@example.com', password: 'correct horse battery' }

/**
 * Being signed in is not enough for these tests: the name shows that the right account arrived,
 * which matters where several people sign in one after another.
 */
async function signedInAs(page: Page, name: string): Promise<void> {
  await waitForSignedIn(page)
  // Their address stands there until the profile has arrived.
  await page.locator('[data-user-menu]').getByText(name).waitFor()
}

test('a newcomer creates an account and chooses a new password, and neither a provider nor another user of the computer gets in', async () => {
  const { app, page } = await launchApp()
  await signUp(app, MARA)
  await signedInAs(page, MARA.name)
  await signOut(page)

  await page.getByRole('button', { name: 'Forgot password?' }).click()
  await heading(page, 'Choose a new password')
  await submit(page, { 'E-mail': MARA.email })
  // The button is pressed in the application, and what comes back is the browser tab that it
  // opened. The steps in the tab and those in the window then alternate.
  const tab = await follow(app, 'button', 'Open the mailbox')
  await tab.getByRole('link', { name: 'Choose a new password' }).click()
  await submit(tab, { 'New password': 'a brand new sentence' })
  await heading(tab, 'Your password is changed')

  await page.getByRole('button', { name: 'Back to sign in' }).click()
  // Only the new password is used from here on, so this sign-in proves that the change reached the
  // account.
  await signIn(page, { ...MARA, password: 'a brand new sentence' })
  await signOut(page)

  const provider = await follow(app, 'button', 'Sign in with Google')
  // Every user of the computer can read it in the list of processes.
  const address = app.openedOutside().at(-1) ?? ''
  // The tab has already loaded this address, yet a plain request from outside that browser is
  // refused, and so is the mailbox on the same origin.
  for (const url of [address, new URL('/mailbox', address)]) expect((await fetch(url)).status).toBe(403)
  // The address belongs to the account with a password, so the provider must not open it.
  // Cancelling has to reach the waiting window, which then takes the password again.
  await submit(provider, { 'E-mail': MARA.email })
  await provider.getByText('This account has a password.').waitFor()
  await provider.getByRole('button', { name: 'Cancel' }).click()
  await page.getByText('You cancelled in the browser').waitFor()
  await signIn(page, { ...MARA, password: 'a brand new sentence' })
})

test('who signed up without a callback and did not confirm is led to the mailbox, also after a restart', async () => {
  // Both starts share this folder, so the second one finds the account that the first one created.
  const home = temporaryFolder()
  const first = await launchApp({ home })
  const tab = await follow(first.app, 'button', 'Create an account')
  // Cuts the callback out of the address: "?a=1&redirect_to=x&b=2" becomes "?a=1&b=2". The sign-up
  // then has no way back to the application and ends at the mailbox.
  await tab.goto(tab.url().replace(/&redirect_to=[^&]*/, ''))
  await submit(tab, { 'E-mail': MARA.email, Password: MARA.password })
  await heading(tab, 'Your mailbox')
  await first.app.kill()

  const { app, page } = await launchApp({ home })
  // Only sends the form, because this sign-in cannot succeed before the address is confirmed.
  await submitSignIn(page, MARA)
  await confirmEmail(await follow(app, 'button', 'Open the mailbox'))
  await page.getByRole('button', { name: 'Done, sign in' }).click()
  await waitForSignedIn(page)
})

test('each provider signs in through the callback, and knows its account the next time', async () => {
  const { app, page } = await launchApp()
  for (const provider of ['Google', 'Microsoft', 'Apple']) {
    // Each round uses its own name and address, so a mix-up of accounts would show in the user
    // menu. The sign-out at the end brings back the page with the provider buttons.
    const tab = await follow(app, 'button', `Sign in with ${provider}`)
    await heading(tab, `Sign in with ${provider}`)
    await submit(tab, { 'Your name': `Mara of ${provider}`, 'E-mail': `mara@${provider}.example` })

    await tab.getByText('You can close this tab and return to Quorvel.').filter({ visible: true }).waitFor()
    // The tab stays open after the callback, so no token may remain in its address.
    expect(tab.url()).not.toContain('token')
    await signedInAs(page, `Mara of ${provider}`)
    await signOut(page)
  }

  const tab = await follow(app, 'button', 'Sign in with Google')
  // No form is filled in this time: the provider offers the account from the first round of the
  // loop.
  await tab.getByRole('button', { name: 'Continue as Mara of Google' }).click()
  await signedInAs(page, 'Mara of Google')
})
