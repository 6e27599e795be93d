/** The sign-in window of our own, for builds that may not leave the application. */
import type { SignInProvider } from '@shared/cloud/sign-in'
import { expect, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { submit } from '../support/own-browser'
import type { RunningApp } from '../support/running-app'

/**
 * The call in the main page lasts until the sign-in ends, so its promise is handed back unawaited.
 * Awaiting it here would block before anyone could fill in the form.
 */
async function openSignInWindow(app: RunningApp, provider: SignInProvider) {
  const page = await app.mainPage()
  await page.locator('input[type=email]').waitFor()
  const reply = page.evaluate(async (name) => {
    const { url } = await desktopAPI.auth.getOAuthRedirectUrl()
    const query = new URLSearchParams({ provider: name, redirect_to: url })
    return desktopAPI.auth.startInAppAuth(`${desktopLaunchValues.cloud.webUrl}/auth/v1/authorize?${query}`)
  }, provider)
  const window = await app.findPage((url) => url.includes(`provider=${provider}`))
  // The close event is awaited from now on, because the window may be gone before the form has
  // been fully submitted.
  return { reply, window, closed: window.waitForEvent('close') }
}

test('it brings the tokens of a redirect and of a form post, has no bridge, and closes by itself; closing it cancels', async () => {
  const { app } = await launchApp()
  for (const provider of ['google', 'apple'] as const) {
    const { reply, window, closed } = await openSignInWindow(app, provider)
    // The window shows pages of a provider, which must not reach the functions that the main
    // window has.
    expect(await window.evaluate(() => typeof desktopAPI)).toBe('undefined')
    // The window may close before the last key press returns.
    await submit(window, { 'Your name': 'Mara', 'E-mail': `mara@${provider}.example` }).catch(() => {})
    expect(await reply).toEqual({ success: true, accessToken: expect.any(String), refreshToken: expect.any(String) })
    await closed
  }

  const { reply, window } = await openSignInWindow(app, 'google')
  await window.close()
  // A window closed by hand settles the pending call as cancelled instead of leaving it open or
  // rejecting it.
  expect(await reply).toEqual({ success: false, cancelled: true })
  // Covers the whole test: none of the three attempts went to the browser.
  expect(app.openedOutside()).toEqual([])
})
