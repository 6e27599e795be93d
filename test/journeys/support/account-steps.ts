import type { Page } from 'playwright-core'

export interface Credentials {
  email: string
  password: string
}

/** Fills in the sign-in form and waits until the sidebar is there. */
export async function signIn(page: Page, { email, password }: Credentials): Promise<void> {
  await page.locator('input[type=email]').fill(email)
  await page.locator('input[autocomplete=current-password]').fill(password)
  await page.keyboard.press('Enter')
  await waitForSignedIn(page)
}

export async function waitForSignedIn(page: Page): Promise<void> {
  await page.locator('[data-user-menu]').waitFor()
}

export async function signOut(page: Page): Promise<void> {
  await page.locator('[data-user-menu]').click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await page.locator('input[type=email]').waitFor()
}
