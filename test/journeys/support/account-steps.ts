import type { Page } from 'playwright-core'

export interface Credentials {
  email: string
  password: string
}

/** Fills in the sign-in form and waits until the sidebar is there. */
export async function signIn(page: Page, credentials: Credentials): Promise<void> {
  await submitSignIn(page, credentials)
  await waitForSignedIn(page)
}

export async function submitSignIn(page: Page, { email, password }: Credentials): Promise<void> {
  await page.locator('input[type=email]').fill(email)
  await page.locator('input[autocomplete=current-password]').fill(password)
  await page.keyboard.press('Enter')
}

/** A user's first sign-in on a computer asks for the AI consent, in a dialog that covers the page. This says no. */
export async function waitForSignedIn(page: Page): Promise<void> {
  await page.locator('[data-user-menu]').waitFor()
  const settings = await page.evaluate(() => desktopAPI.settings.getAll())
  if (settings.ai_data_sharing_consent_user === (await page.locator('[data-user-menu]').getAttribute('data-user-menu')))
    return
  await page.locator('[data-ai-consent] [data-decision=denied]').click()
  await page.locator('[data-ai-consent]').waitFor({ state: 'detached' })
}

export async function signOut(page: Page): Promise<void> {
  await page.locator('[data-user-menu]').click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await page.locator('input[type=email]').waitFor()
}
