import { waitUntil } from '@test/fixtures/wait-until'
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
  const userId = await page.locator('[data-user-menu]').getAttribute('data-user-menu')
  const question = page.locator('[data-ai-consent] [data-decision=denied]')
  // What somebody has decided here before is brought back.
  const isDecided = () =>
    page.evaluate(
      async (userId) => (await desktopAPI.settings.getAll()).ai_data_sharing_consent_user === userId,
      userId ?? '',
    )
  await waitUntil('the consent or its question', async () => (await question.isVisible()) || (await isDecided()))
  if (await isDecided()) return
  await question.click()
  await page.locator('[data-ai-consent]').waitFor({ state: 'detached' })
}

export async function signOut(page: Page): Promise<void> {
  await page.locator('[data-user-menu]').click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await page.locator('input[type=email]').waitFor()
}
