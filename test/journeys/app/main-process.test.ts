/** What can go wrong around the main process, in the real application. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import { readSetting } from '@main/database/settings'
import { startTestCloud } from '@test/fixtures/cloud'
import { isRunning } from '@test/fixtures/is-running'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import { waitUntil } from '@test/fixtures/wait-until'
import { chromium, type Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { findProgram } from '../../../scripts/find-program.mjs'
import { BROWSER } from '../../../scripts/system-packages.mjs'
import { waitForSignedIn } from '../support/account-steps'
import { launchApp, launchSignedIn, spawnApp } from '../support/launch-app'
import { answerDialog } from '../support/message-box'
import { type RunningApp, userDataDirOf } from '../support/running-app'

const waitForSignInForm = (page: Page) => page.locator('input[type=email]').waitFor()

const startRecording = (page: Page) => page.evaluate(() => desktopAPI.recording.setState({ kind: 'meeting' }))

const recordingState = (page: Page) => page.evaluate(() => desktopAPI.recording.getState())

/**
 * Fails the test when no child matches, so callers can send signals to the result without checking
 * for undefined.
 */
const childOf = (app: RunningApp, command: RegExp) => app.childPids(command)[0] ?? expect.unreachable()

test('a link opens its page, whether it starts the application, comes during start-up or later', async () => {
  const { app, page, computer } = await launchSignedIn()
  // Uses the same home folder as the running application. Such a process hands its link over and
  // ends with 0, without opening a window of its own.
  const openLink = (link: string) => spawnApp({ ...computer, args: [link] })

  expect(await openLink('quorvel://settings').exited).toBe(0)
  expect(await openLink('quorvel://record?quicknote=true').exited).toBe(0)
  await page.waitForURL(/#\/record$/)
  // The pattern spans the whole output, so any extra line, such as a warning, fails it.
  await expect.poll(() => app.output).toMatch(/^pages: \S+\nQuorvel is ready\. Its log is \S+main\.log\n$/)
  expect(await app.quit()).toBe(0)
  expect(app.log).toContain('[Database] Closing database')
  expect(app.log).not.toMatch(/could not be started|did not stop|late access/)

  // The first application has quit, so this process receives no help: it has to become the
  // application and open the page itself.
  const byLink = openLink('quorvel://record')
  await (await byLink.mainPage()).waitForURL(/#\/record$/)
  await byLink.quit()

  // Splitting gives one part more than there are starts. That does no harm, as the counts are only
  // compared with each other.
  const countStarts = () => app.log.split(' starts on ').length
  const startsBefore = countStarts()
  const starting = spawnApp(computer)
  // The link may follow only when the first process has logged its start. Sent earlier, it could
  // become the application itself, and waiting for its exit would not end.
  await waitUntil('the lock', () => countStarts() > startsBefore)
  expect(await openLink('quorvel://record').exited).toBe(0)
  await (await starting.mainPage()).waitForURL(/#\/record$/)
})

test('a data folder that cannot be written is named, and the start fails', async () => {
  const home = temporaryFolder()
  // Rights do not stop an administrator; a file in the folder's place stops anybody.
  writeFileSync(userDataDirOf(home), '')
  const app = spawnApp({ home })
  expect(await app.exited).toBe(1)
  await expect
    .poll(() => app.output)
    .toContain(`Quorvel cannot start. It cannot write to its data folder ${app.userDataDir}`)
})

test('a database that cannot be opened still gives a window, which is told so', async () => {
  const home = temporaryFolder()
  // A folder where the database file belongs cannot be opened as a file, whatever the rights of
  // the user.
  mkdirSync(join(userDataDirOf(home), 'quorvel.db'), { recursive: true })
  const { app, page } = await launchApp({ home })
  await page.getByRole('heading').waitFor()
  expect(await page.evaluate(() => desktopAPI.app.isDbUnavailable())).toBe(true)
  // Storing must fail audibly here. A promise that resolved would let the page believe that the
  // setting was kept.
  await expect(page.evaluate(() => desktopAPI.settings.set('ui_language', 'de'))).rejects.toThrow('could not be stored')
  // The position in the log has to name a TypeScript source file with line and column, not a place
  // in the built code.
  await expect
    .poll(() => app.log)
    .toMatch(/the database could not be opened: .*\(src\/main\/database\/[\w/-]+\.ts:\d+:\d+\)/)
})

test('the cloud service comes back when it dies, and nothing outlives kill -9', async () => {
  const { app, page } = await launchApp()
  await waitForSignInForm(page)
  // Asked from inside the page, which is not reloaded in between. The service that replaces the
  // dead one must therefore be reachable where this page looks for it. A request that fails
  // meanwhile just leads to the next poll.
  const ping = () => page.evaluate(async () => (await fetch(`${desktopLaunchValues.cloud.apiUrl}/api/v1`)).ok)
  expect(await ping()).toBe(true)

  const first = childOf(app, /cloud\/index\.js/)
  process.kill(first, 'SIGKILL')
  await expect.poll(() => isRunning(first)).toBe(false)
  await expect.poll(ping).toBe(true)

  // The service is looked up again because its replacement has another process id.
  const children = [childOf(app, /cloud\/index\.js/), childOf(app, /remote-debugging-pipe/)]
  // Both must be seen alive first; otherwise finding them gone after the kill would prove nothing.
  expect(children.map(isRunning)).toEqual([true, true])
  await app.kill()
  await expect.poll(() => children.map(isRunning)).toEqual([false, false])
})

/**
 * Each entry brings about one fault and names its two traces: the reason kept with the interrupted
 * recording, and the line in the log. The `cause` functions return once the old page is crashed,
 * loaded again or closed, so that the test can reconnect.
 */
const FAULTS = [
  {
    reason: 'renderer-process-gone',
    logged: /\[Main\] the process of page \d+ is gone/,
    async cause(_app: RunningApp, page: Page) {
      const session = await page.context().newCDPSession(page)
      // Not awaited, since a page that has crashed may not answer. The empty handler keeps a
      // failed command from becoming an unhandled rejection; the crash event is what counts.
      session.send('Page.crash').catch(() => {})
      await page.waitForEvent('crash')
    },
  },
  {
    reason: 'renderer-navigated',
    logged: /\[Main\] page \d+ does not respond/,
    async cause(app: RunningApp, page: Page) {
      // The timer lets `evaluate` return before the endless loop begins. Run directly, the loop
      // would block the page before it could answer, and the test would hang here.
      await page.evaluate('void setTimeout(() => { for (;;); })')
      // Listens for the load before the dialog is answered, so that a quick reload is not missed.
      await Promise.all([
        page.waitForEvent('load'),
        answerDialog(app, 'Loading it again ends the running recording.', 'Load again'),
      ])
    },
  },
  {
    reason: 'renderer-destroyed',
    logged: /\[Main\] the browser process died and was started again/,
    async cause(app: RunningApp, page: Page) {
      process.kill(childOf(app, /remote-debugging-pipe/), 'SIGKILL')
      await page.waitForEvent('close')
    },
  },
]

test('after a page that crashes or hangs, and a killed browser, the window is back and knows that its recording was cut; SIGHUP ends one in order', async () => {
  let { app, page } = await launchSignedIn()
  for (const { reason, logged, cause } of FAULTS) {
    await startRecording(page)
    await cause(app, page)
    // The old page object may belong to a dead page or browser, so the next round must go on with
    // the one returned here.
    page = await app.reconnect()
    await waitForSignedIn(page)
    // The recording is not resumed. The state is 'none', but it remembers what kind was cut and
    // why.
    expect(await recordingState(page)).toMatchObject({ kind: 'none', interrupted: { kind: 'meeting', reason } })
    await expect.poll(() => readFileSync(join(app.userDataDir, 'logs', 'recording.log'), 'utf8')).toMatch(logged)
  }

  // Comes last because the signal ends the application, whereas each fault above leaves it
  // running.
  await recordUntilTerminated(page)
  app.process.kill('SIGHUP')
  await expectEndedInOrder(app)
})

/** Starts a recording whose page stores something before it acknowledges its end. */
async function recordUntilTerminated(page: Page): Promise<void> {
  await startRecording(page)
  await page.evaluate(() => {
    // The setting is stored first and acknowledged after. If the application did not wait for the
    // acknowledgement, 'dark' might be missing from the database that `expectEndedInOrder` reads.
    desktopAPI.recording.onTerminateForQuit(async () => {
      await desktopAPI.settings.set('theme_mode', 'dark')
      desktopAPI.recording.ackTerminate()
    })
  })
}

test('while recording, no key reloads the page, and Quit asks first and waits for the page', async () => {
  const { app, page, account } = await launchSignedIn()
  await recordUntilTerminated(page)
  await page.evaluate(() => {
    desktopAPI.reload.onBlockedWhileRecording(() => document.body.toggleAttribute('data-told-of-reload', true))
  })
  await page.keyboard.press('F5')
  // The attribute `data-told-of-reload` appears in `dataset` as `toldOfReload`. Had F5 reloaded
  // the page, the listener that sets it would be gone.
  await page.waitForFunction(() => 'toldOfReload' in document.body.dataset)

  await page.getByRole('button', { name: account.name, exact: true }).click()
  await page.getByRole('menuitem', { name: 'Quit' }).click()
  await answerDialog(app, 'Quit while recording?', 'Cancel')
  // Cancel must leave everything as it was: the recording runs on, and this page still owns it.
  expect(await recordingState(page)).toMatchObject({ kind: 'meeting', isOwner: true })

  // The second attempt comes by keyboard instead of the menu and must lead to the same question.
  await page.keyboard.press('Control+q')
  await answerDialog(app, 'Quit while recording?', 'Quit anyway')
  await expectEndedInOrder(app)
})

test('SIGTERM ends a recording in order, without a question', async () => {
  const { app, page } = await launchSignedIn()
  await recordUntilTerminated(page)
  // Nobody answers a dialog in this test. If the signal led to the question, the application would
  // not exit.
  app.process.kill('SIGTERM')
  await expectEndedInOrder(app)
})

/**
 * Needs `recordUntilTerminated` to have run before. Waits for exit code 0 before it opens the
 * database, then looks for the 'dark' that the page stored at its end. The log must also show that
 * the page's acknowledgement arrived and was not merely waited out.
 */
async function expectEndedInOrder(app: RunningApp): Promise<void> {
  expect(await app.exited).toBe(0)
  const db = openAndMigrate(join(app.userDataDir, DATABASE_FILE_NAME))
  expect(readSetting(db, 'theme_mode')).toBe('dark')
  db.close()
  expect(app.log).not.toContain('ack timed out')
}

test('zoom outlives a reload and a restart, and a damaged window state is taken for none', async () => {
  const home = temporaryFolder()
  const widthOf = (page: Page) => page.evaluate(() => innerWidth)
  const { app, page } = await launchApp({ home })
  await waitForSignInForm(page)
  // The splash is a page too, so a single remaining page means that it is gone.
  await waitUntil('the splash to go', () => page.context().pages().length === 1)
  const width = await widthOf(page)
  // Zooming in leaves room for fewer CSS pixels: a page 1200 wide measures 1000 at a zoom of 1.2,
  // and 1200 / 1000 gives 1.2 back. One decimal of closeness allows a difference below 0.05, so
  // 1.1 would not pass.
  const isZoomed = (shown: Page) => expect.poll(async () => width / (await widthOf(shown))).toBeCloseTo(1.2, 1)

  await page.keyboard.press('Control+=')
  await page.keyboard.press('Control+=')
  await isZoomed(page)
  await Promise.all([page.waitForEvent('load'), page.keyboard.press('F5')])
  await isZoomed(page)
  // Killed, not quit. The zoom must be stored by then, as no orderly end gets the chance to do it.
  await app.kill()

  const second = await launchApp({ home })
  await waitForSignInForm(second.page)
  await isZoomed(second.page)
  await second.page.keyboard.press('Control+0')
  await expect.poll(() => widthOf(second.page)).toBe(width)
  // The JSON breaks off in the middle, so it cannot be parsed, and its "x" is not a number either.
  await second.page.evaluate(() => desktopAPI.settings.set('main_window_state', '{"bounds":{"x":"left"'))
  await second.app.kill()

  const third = await launchApp({ home })
  // The width equals that of the very first start, so the damaged state neither stops the window
  // nor shapes it.
  await expect.poll(() => widthOf(third.page)).toBe(width)
})

test('a foreign page cannot sign anybody in, and does not spoil the sign-in that is open', async () => {
  const cloud = await startTestCloud()
  const [mara, stranger] = await cloud.createTwoAccounts()
  // Real tokens of the account, in the form in which the callback takes them. The stranger's are
  // as genuine as Mara's, so a refusal cannot be due to bad tokens.
  const fieldsOf = (account: typeof mara) => {
    const { access_token, refresh_token } = cloud.signIn(account)
    return String(new URLSearchParams({ access_token, refresh_token }))
  }
  const computer = { home: temporaryFolder(), apiUrl: cloud.url }
  const { app, page } = await launchApp(computer)
  await page.getByRole('button', { name: 'Google' }).click()
  const provider = new URL(await waitUntil('the address for the browser', () => app.openedOutside()[0]))
  // The application put its own callback address into the provider's address as `redirect_to`. Its
  // origin and path are reused below, at first without the query string.
  const callback = new URL(provider.searchParams.get('redirect_to') ?? '')

  const browser = await chromium.launch({ executablePath: findProgram(BROWSER.programs) })
  onTestFinished(() => browser.close())
  const tab = await browser.newPage()
  // Gives the tab the origin of the cloud, so the requests below reach the callback from a foreign
  // page.
  await tab.goto(`${cloud.url}/api/v1`)
  for (const path of ['/auth/callback', '/auth/token', '/auth/token?state=guess']) {
    // With 'no-cors' the request is sent but its answer stays unreadable, so nothing can be
    // checked here. Whether the attempts had an effect shows at the end, when the menu must name
    // Mara.
    await tab.evaluate(
      ([url, body]) => fetch(`${url}`, { method: 'POST', mode: 'no-cors', body }),
      [callback.origin + path, fieldsOf(stranger)],
    )
  }
  // Same place as the real callback, but without its query string, and so it is turned down.
  await tab.goto(`${callback.origin}${callback.pathname}#${fieldsOf(stranger)}`)
  await tab.getByRole('heading', { name: 'You are not signed in' }).waitFor()
  // The same tokens once more, this time by a link that a second process passes on.
  await spawnApp({ ...computer, args: [`quorvel://auth/callback#${fieldsOf(stranger)}`] }).exited

  // The complete address still works after all those attempts, so they did not use up the open
  // sign-in.
  await tab.goto(`${callback}#${fieldsOf(mara)}`)
  await tab.getByRole('heading', { name: 'You are signed in' }).waitFor()
  // The tokens must not stay in the address of the tab once they have been taken over.
  expect(tab.url()).not.toContain('token')
  await page.locator('[data-user-menu]', { hasText: mara.name }).waitFor()
})

test('without a tray, closing minimises the window and a second launch brings it back', async () => {
  const display = await startVirtualDisplay()
  onTestFinished(() => display.stop())
  const computer = { home: temporaryFolder(), display }
  const { page } = await launchApp(computer)
  await waitForSignInForm(page)
  await waitUntil('the splash to go', () => page.context().pages().length === 1)
  // The dot matches no line break, so the pattern fits a list of exactly one window. While there
  // are none or two, the result is undefined and the wait goes on.
  const id = await waitUntil('the window', async () => /^(\S+) .*\n$/.exec(await display.run('wmctrl', '-l'))?.[1])
  const state = () => display.run('xprop', '-id', id, 'WM_STATE')

  // `-i` makes the argument a window id instead of a title, and `-c` asks the window to close.
  await display.run('wmctrl', '-ic', id)
  await expect.poll(state).toContain('Iconic')
  // The second process ends by itself; what it leaves behind is the first window in its normal
  // state again.
  await spawnApp(computer).exited
  await expect.poll(state).toContain('Normal')
})
