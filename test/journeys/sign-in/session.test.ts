/*
 * Runs the application against a test service whose faults, token lifetimes and sessions the tests
 * control, and checks what becomes of a session when either side fails. start makes the service,
 * an account and a first launch, and its launch function opens the same profile again after a kill
 * or a quit. The tests then break something, look at the page, and compare it with the requests
 * that the service recorded and the recordings that the computer cached. Data seeded before a
 * fault shows what was kept, and data seeded after it shows that the connection works again.
 */
import { type AccountOptions, startTestCloud, type TestCloud } from '@test/fixtures/cloud'
import { seedTranscripts } from '@test/fixtures/cloud/seeds/transcripts'
import { startKeyring } from '@test/fixtures/desktop/services'
import { startDesktopSession } from '@test/fixtures/desktop/session'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { describe, expect, onTestFinished, test } from 'vitest'
import { signIn, signOut, submitSignIn, waitForSignedIn } from '../support/account-steps'
import { launchApp } from '../support/launch-app'
import type { AppOptions } from '../support/running-app'

/** So short that every request renews the token first. */
const SHORT_LIFE_SECONDS = 55

/**
 * The options for the account go to the service and the rest to the application. Calling launch
 * again reuses the home folder and the address, so the earlier process must have ended before
 * that.
 */
async function start({ account: wanted, ...options }: Partial<AppOptions> & { account?: AccountOptions } = {}) {
  const cloud = await startTestCloud()
  const account = await cloud.createAccount(wanted)
  const computer = { home: temporaryFolder(), apiUrl: cloud.url, ...options }
  const launch = () => launchApp(computer)
  return { cloud, account, launch, ...(await launch()) }
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const signInForm = (page: Page) => page.getByRole('heading', { name: 'Sign in', exact: true })
/**
 * The service records renewals on the same path as other sign-ins, so the grant type tells them
 * apart.
 */
const refreshesOf = (cloud: TestCloud) =>
  cloud.requestsTo('/token').filter(({ query }) => query.grant_type === 'refresh_token')

/**
 * Changes only the hash, so the page moves to the library without a reload and keeps its state.
 */
function openLibrary(page: Page) {
  return page.evaluate(() => {
    location.hash = '#/transcripts'
  })
}

/**
 * Reports a recording without making one. The session id is the same each time, so "none" ends the
 * meeting that was reported before.
 */
function setRecording(page: Page, kind: 'meeting' | 'none') {
  return page.evaluate((kind) => desktopAPI.recording.setState({ kind, sessionId: 'one' }), kind)
}

/**
 * Returned as one string, so a test can look for a name without knowing how a recording is built.
 */
function cachedRecordings(page: Page) {
  return page.evaluate(async () => JSON.stringify(await desktopAPI.cache.getTranscripts()))
}

/** A token that really lives for a second can expire on its way twice in a row, which ends the session. */
function expireStoredToken(page: Page) {
  return page.evaluate(async () => {
    const resultOf = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    const database = await resultOf(indexedDB.open('quorvel-session'))
    // With strict durability the transaction completes only after the data was flushed to the
    // disk, so the change outlasts the quit that follows.
    const transaction = database.transaction('values', 'readwrite', { durability: 'strict' })
    const values = transaction.objectStore('values')
    // The put runs directly after the get has succeeded, while the transaction is still active.
    // Waiting for anything else in between would let the transaction end and the put would throw.
    // Spreading the old value keeps the tokens and changes only the expiry.
    values.put({ ...(await resultOf(values.get('session'))), expires_at: 0 }, 'session')
    await new Promise((resolve) => transaction.addEventListener('complete', resolve))
  })
}

describe('the sign-in page', () => {
  test('a wrong password, a service in trouble, and then the question for the AI consent, which is asked once', async () => {
    const { cloud, account, page } = await start()
    await submitSignIn(page, { ...account, password: 'not the password' })
    await page.getByRole('alert').getByText('E-mail and password do not match.').waitFor()

    await button(page, 'Forgot password?').click()
    // The address was carried over from the sign-in form, so Enter is enough, as the mail to that
    // account confirms.
    await page.keyboard.press('Enter')
    await page.getByText('The link is on its way').waitFor()
    expect(cloud.mailTo(account.email)).toHaveLength(1)

    await button(page, 'Back to sign in').click()
    const troubles = [
      { begin: () => cloud.fail({ kind: 'status', status: 503 }), words: 'went wrong on our end' },
      { begin: () => cloud.fail({ kind: 'nonsense' }), words: 'Signing in did not work' },
      { begin: () => cloud.stop(), words: "Couldn't reach Quorvel" },
    ]
    for (const { begin, words } of troubles) {
      // Each round removes the fault of the one before, so every message belongs to a single
      // trouble. Stopping the service comes last, because clearing faults does not start it again.
      cloud.clearFaults()
      await begin()
      await submitSignIn(page, account)
      await page.getByRole('alert').getByText(words).waitFor()
    }
    await cloud.start()
    await submitSignIn(page, account)

    // The AI consent is asked for after signing in, kept, and told to the account once.
    await button(page, 'Allow').click()
    const settings = () => page.evaluate(() => desktopAPI.settings.getAll())
    await expect
      .poll(async () => (await settings()).ai_data_sharing_consent_reported)
      .toContain(`${account.id}:granted`)
    // The second start report shows that the reloaded page got as far as a signed-in session.
    // Checked any earlier, the absence of the dialog would prove nothing.
    await page.reload()
    await expect
      .poll(() => cloud.eventsOf(account).filter(({ name }) => name === 'desktop_session_started'))
      .toHaveLength(2)
    expect(await page.getByRole('dialog').count()).toBe(0)
    // The list must have exactly one entry, so a second report after the reload would fail here.
    expect(cloud.requestsTo('/ai-consent')).toMatchObject([{ body: { status: 'granted' }, status: 200 }])
  })

  test('an unconfirmed address gets in once the link of its e-mail was used, or through the browser', async () => {
    const { app, cloud, account, page } = await start({ account: { isConfirmed: false } })
    await submitSignIn(page, account)
    await button(page, 'Done, sign in').click()
    await page.getByText('It is not confirmed yet.').waitFor()

    await button(page, 'Send again').click()
    await page.getByText('A new link is on its way.').waitFor()
    // The name counts down the seconds, hence the pattern, and the button stays disabled
    // meanwhile.
    expect(await button(page, /^Send again in \d+ s$/).isDisabled()).toBe(true)

    await fetch(cloud.mailTo(account.email)[0]?.link ?? '')
    await button(page, 'Done, sign in').click()
    await waitForSignedIn(page)
    await signOut(page)

    // Waiting for the browser has a way back, and ends when the browser answers.
    const answerInBrowser = async (attempt: number, fields: Record<string, string>) => {
      // The attempt is the position among all opened addresses: 0 is the abandoned Google one, 1
      // the cancelled Apple one and 2 the one after "Try again". The address may appear a little
      // after the click, so it is waited for.
      const address = await waitUntil('the browser', () => app.openedOutside()[attempt])
      const form = await fetch(address, { method: 'POST', body: new URLSearchParams(fields) }).then((reply) =>
        reply.text(),
      )
      // The reply is a page with a form that a browser would send on. Here its hidden fields are
      // read from the text and posted to the callback: name="a" value="1" becomes a=1.
      const inputs = [...form.matchAll(/type="hidden" name="(\w+)" value="([^"]*)"/g)]
      const body = new URLSearchParams(inputs.map(([, name = '', value = '']): [string, string] => [name, value]))
      await fetch(new URL(address).searchParams.get('redirect_to') ?? '', { method: 'POST', body })
    }

    await button(page, 'Sign in with Google').click()
    await waitUntil('the browser', () => app.openedOutside()[0])
    // Leaves the first attempt unanswered, and the next one must work all the same.
    await button(page, 'Sign in another way').click()

    await button(page, 'Sign in with Apple').click()
    await answerInBrowser(1, { cancel: 'yes' })
    await button(page, 'Try again').click()
    await answerInBrowser(2, { name: 'Priya Nair', email: 'priya@example.com' })
    await waitForSignedIn(page)
  })
})

describe('the session', () => {
  test('outlives kill -9, also between the service using up the refresh token and the answer', async () => {
    const { cloud, account, launch, app, page } = await start()
    cloud.setAccessTokenLifetime(SHORT_LIFE_SECONDS)
    await submitSignIn(page, account)
    await page.locator('[data-user-menu]').waitFor()
    await app.kill()

    // The service does its work and then cuts the reply, so the refresh token is used up while the
    // application never learns the new one. The returned function ends the fault.
    const mend = cloud.fail({ kind: 'cut', afterWork: true, path: 'refresh_token' })
    // Counted before the second start, so that the wait below ends only with a refresh made by
    // that start.
    const before = refreshesOf(cloud).length
    const second = await launch()
    await waitUntil('a refresh', () => refreshesOf(cloud).length > before)
    await second.app.kill()
    mend()

    cloud.expireAccessTokens(account)
    // Seeded after the last kill, so the name cannot come from the cache. It shows only if the
    // third start renews its token and loads the list.
    seedTranscripts(cloud, account, [{ name: 'After the kill' }])
    const third = await launch()
    await openLibrary(third.page)
    await third.page.getByText('After the kill').waitFor()
  })

  test('with an expired token, a start does not wait for a service that hangs, babbles or is away', async () => {
    const { cloud, account, launch, app, page } = await start()
    seedTranscripts(cloud, account, [{ name: 'Kept for the road' }])
    await signIn(page, account)
    // The later starts have nothing but this cache to show, so the test goes on only once the
    // recording is in it.
    await expect.poll(() => cachedRecordings(page)).toContain('Kept for the road')
    // The service refuses first, and only then does the token expire on both sides. In the other
    // order the running application could fetch a fresh one before it quits.
    cloud.fail({ kind: 'status', status: 503 })
    cloud.expireAccessTokens(account)
    await expireStoredToken(page)
    await app.quit()

    for (const trouble of ['hang', 'nonsense', 'away'] as const) {
      cloud.clearFaults()
      await (trouble === 'away' ? cloud.stop() : cloud.fail({ kind: trouble }))
      const again = await launch()
      if (trouble === 'hang') {
        // A page gives up on a silent service after 15 seconds. This one never does, however slow the computer is.
        await again.page.addInitScript(() => {
          AbortSignal.timeout = () => new AbortController().signal
        })
        const before = refreshesOf(cloud).length
        // An init script applies only to pages loaded after it was added, so the reload brings it
        // into force. The count taken before it proves that the new page did ask for a token.
        await again.page.reload()
        await waitUntil('a refresh', () => refreshesOf(cloud).length > before)
      }
      await openLibrary(again.page)
      await again.page.getByText('Kept for the road').waitFor()
      await again.app.quit()
    }

    await cloud.start()
    // This name did not exist while the service was away, so seeing it means that the session was
    // renewed and not just read from the cache.
    seedTranscripts(cloud, account, [{ name: 'Back online' }])
    const online = await launch()
    await openLibrary(online.page)
    await online.page.getByText('Back online').waitFor()
  })

  test('two windows never use one refresh token twice, and agree on who is signed in', async () => {
    const { cloud, account, app, page } = await start({ controlled: true })
    cloud.setAccessTokenLifetime(SHORT_LIFE_SECONDS)
    // A slow refresh leaves both windows time to ask for one at the same moment.
    cloud.fail({ kind: 'slow', ms: 200, path: 'refresh_token' })
    const other = await app.openWindow('/transcripts')
    await signInForm(other).waitFor()

    await signIn(page, account)
    await waitForSignedIn(other)
    await expect.poll(() => refreshesOf(cloud).length).toBeGreaterThan(0)
    const tokens = refreshesOf(cloud).map(({ body }) => JSON.stringify(body))
    // The set drops repeats, so the lists are equal only if no token was sent twice: [a, b, a]
    // would be compared with [a, b].
    expect(tokens).toEqual([...new Set(tokens)])

    await signOut(page)
    await signInForm(other).waitFor()
    // Signing out in one window closes both, yet the service hears of it once and ends only the
    // session of this computer.
    await expect.poll(() => cloud.requestsTo('/logout')).toMatchObject([{ query: { scope: 'local' } }])
  })

  test('a refusal while offline is bridged by the grace; online it ends the session', async () => {
    // The grace needs a keyring, which only a run with a screen looks for.
    const display = await startVirtualDisplay()
    onTestFinished(display.stop)
    const desktop = await startDesktopSession()
    await startKeyring(desktop)
    const { cloud, account, page } = await start({ env: desktop.env, display })
    cloud.setAccessTokenLifetime(SHORT_LIFE_SECONDS)
    await signIn(page, account)
    await expect
      .poll(() => page.evaluate(() => desktopAPI.auth.getOfflineState()))
      .toMatchObject({
        state: { mayUseGrace: true },
      })

    // The service runs on this computer, so it still answers when the browser sees no network.
    cloud.fail({ kind: 'status', status: 503, path: /^\/api\/v1$/ })
    // The getter reads the flag at each access, and session storage outlives a reload, so the page
    // can be switched between offline and online from here.
    await page.addInitScript(() => Object.defineProperty(navigator, 'onLine', { get: () => !sessionStorage.offline }))
    await page.evaluate(() => sessionStorage.setItem('offline', 'yes'))
    // The page goes offline while its session is still good, and the revocation follows. The
    // second reload then meets the refusal offline, so no page that is online can end the session
    // first.
    await page.reload()
    cloud.revokeSessions(account)
    await page.reload()
    await page.getByText('Offline. You stay signed in for 6 more days.').waitFor()

    await page.evaluate(() => sessionStorage.removeItem('offline'))
    await page.reload()
    await signInForm(page).waitFor()
  })

  test('a 401 and a sign-out both wait for the end of a recording; signing out needs no service', async () => {
    const { cloud, account, launch, app, page } = await start()
    seedTranscripts(cloud, account, [{ name: 'Budget talk' }])
    await submitSignIn(page, account)
    // Waits for the cache to be filled, since the steps below check that it stays during the
    // recording and is emptied after it.
    await expect.poll(() => cachedRecordings(page)).toContain('Budget talk')
    await setRecording(page, 'meeting')

    cloud.revokeSessions(account)
    // Answering the question sends a request with the revoked session, and its refusal is what the
    // application notices.
    await button(page, 'Allow').click()
    await page.getByText('your sign-in has expired').waitFor()
    expect(await cachedRecordings(page)).toContain('Budget talk')

    // The end of the recording releases the delayed sign-out, which also clears the cache.
    await setRecording(page, 'none')
    await page.getByText('Your session expired').waitFor()
    expect(await cachedRecordings(page)).not.toContain('Budget talk')

    await signIn(page, account)
    await setRecording(page, 'meeting')
    await page.locator('[data-user-menu]').click()
    await page.getByRole('menuitem', { name: 'Sign out' }).click()
    // While a meeting is recorded, "Sign out" leads to a question, and this answer goes back to
    // the recording with the session intact.
    await button(page, 'Go to the meeting').click()
    await page.waitForURL(/#\/record/)

    await setRecording(page, 'none')
    await cloud.stop()
    await signOut(page)
    await app.kill()
    // The service is still stopped, so the sign-in page after a kill shows that the sign-out was
    // stored on this computer.
    await signInForm((await launch()).page).waitFor()
  })

  test('nothing of somebody who was signed out or thrown out reaches the next person', async () => {
    const { cloud, account: mara, page } = await start()
    const jonas = await cloud.createAccount({ name: 'Jonas Weber' })
    seedTranscripts(cloud, mara, [{ name: 'Salary review' }])
    seedTranscripts(cloud, jonas, [{ name: 'Harbour walk' }])
    cloud.setAccessTokenLifetime(SHORT_LIFE_SECONDS)
    for (const how of ['signed out', 'thrown out']) {
      await signIn(page, mara)
      await openLibrary(page)
      await page.getByText('Salary review').waitFor()

      if (how === 'signed out') await signOut(page)
      else {
        // Nothing tells the page of the revocation. It finds out from the refusal that its
        // requests meet after the reload.
        cloud.revokeSessions(mara)
        await page.reload()
        await signInForm(page).waitFor()
      }

      // While the service keeps silent, all that can show is what this computer has kept.
      const answer = cloud.fail({ kind: 'hang', path: '/api/v1/protected' })
      await signIn(page, jonas)
      await openLibrary(page)
      await page.waitForURL(/#\/transcripts/)
      // Looks at the visible text and both web storages, and the next line adds the cache. The
      // pattern covers the recording of the first person as well as her name and address.
      const kept = await page.evaluate(() => document.body.textContent + JSON.stringify([localStorage, sessionStorage]))
      expect(kept + (await cachedRecordings(page)), how).not.toMatch(/Salary review|mara/i)

      // Ends the silence. The list of the second person then has to appear, which shows that the
      // page worked and was merely waiting during the check.
      answer()
      await page.getByText('Harbour walk').waitFor()
      // Makes room for the first person, who signs in again at the start of the second round.
      await signOut(page)
    }
  })
})
