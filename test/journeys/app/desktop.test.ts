import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { FIRST_TRAY_ICON, findTrayIcon, startPanel } from '@test/fixtures/desktop/panel'
import { startLoginManager, startNotificationServer } from '@test/fixtures/desktop/services'
import { startDesktopSession } from '@test/fixtures/desktop/session'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { startVirtualDisplay } from '@test/fixtures/virtual-display'
import { expect, onTestFinished, test } from 'vitest'
import { launchApp } from '../support/launch-app'
import { answerDialog } from '../support/message-box'

declare global {
  var heard: string[]
  var asked: Promise<unknown>[]
}

test('a day in the tray: the icon, its menu, a notification, the shortcut, sleep, and Quit while recording', async () => {
  const display = await startVirtualDisplay()
  onTestFinished(display.stop)
  const session = await startDesktopSession(display)
  const [, notifications, loginManager] = await Promise.all([
    startPanel(session),
    startNotificationServer(session),
    startLoginManager(session),
  ])
  const { app, page } = await launchApp({ display, env: session.env })
  const tray = await findTrayIcon(session)
  const shownWindows = async () =>
    (await display.run('wmctrl', '-l')).split('\n').filter((line) => /Quorvel/.test(line))
  // Asks for the main page each time, because the sleep below closes the `page` object that the
  // test began with.
  const heard = async () => (await app.mainPage()).evaluate(() => globalThis.heard)
  async function closeToTray() {
    // Waiting for the window first proves that the step before brought it back. It also keeps the
    // close command from running while there is nothing to close.
    await expect.poll(shownWindows).toHaveLength(1)
    await display.run('wmctrl', '-c', 'Quorvel')
    await expect.poll(shownWindows).toHaveLength(0)
  }

  await page.locator('input[type=email]').waitFor()
  await page.evaluate(() => {
    globalThis.heard = []
    desktopAPI.tray.onToggleRecording(() => globalThis.heard.push('toggle'))
    desktopAPI.nav.onNavigateTo((route) => globalThis.heard.push(route))
    desktopAPI.powerMonitor.subscribe(({ event }) => globalThis.heard.push(event))
  })

  // The splash has the same title.
  await expect.poll(() => page.context().pages()).toHaveLength(1)
  await closeToTray()
  await display.run('xdotool', 'mousemove', ...FIRST_TRAY_ICON, 'click', '1')
  await closeToTray()
  await tray.click('Open Quorvel')

  await closeToTray()
  // The route travels with the notification and comes back through `onNavigateTo` when it is
  // clicked.
  await page.evaluate(() => desktopAPI.notifications.show('Saved', 'Weekly sync', { navigate: '/transcripts/abc123' }))
  await expect.poll(notifications.countShown).toBe(1)
  await notifications.clickNewest()

  await closeToTray()
  // The window is hidden now, so the keys can reach the application only as a shortcut of the
  // whole desktop.
  await display.run('xdotool', 'key', 'ctrl+alt+shift+r')
  await expect.poll(shownWindows).toHaveLength(1)
  await expect.poll(heard).toEqual(['/transcripts/abc123', 'toggle'])

  // The browser gets the sleep event too and cuts every connection: the page's to the main process, and ours.
  // Here it is the first to hear of it, so the main process writes to a connection that is cut already.
  await page.evaluate(() => {
    globalThis.asked = []
    // A question every 50 ms makes it likely that some are still unanswered when the connection is
    // cut.
    setInterval(() => globalThis.asked.push(desktopAPI.app.getSystemLanguages()), 50)
  })
  // Frozen, the main process cannot react to the sleep. It may continue only after the page's
  // connection is seen to be closed, or it would hear of the sleep first.
  app.process.kill('SIGSTOP')
  loginManager.setSleeping(true)
  await expect.poll(() => page.isClosed()).toBe(true)
  app.process.kill('SIGCONT')
  loginManager.setSleeping(false)
  // The first two entries are the route and the toggle from before. That they are still there
  // shows that the page itself lived on and only its connection was renewed.
  await expect.poll(async () => (await heard()).slice(2)).toEqual(['suspend', 'resume'])

  const awake = await app.mainPage()
  // What was asked for just before the sleep is answered after it.
  await awake.evaluate(() => Promise.all(globalThis.asked))
  await awake.evaluate(() => {
    desktopAPI.tray.updateRecordingState(true)
    // Acknowledges at once, so that quitting need not wait for its time limit. The last line of
    // the test checks that the limit was not reached.
    desktopAPI.recording.onTerminateForQuit(() => desktopAPI.recording.ackTerminate())
  })
  await expect.poll(tray.toolTip).toBe('Quorvel [DEV] Desktop - Recording')
  await tray.click('Quit')
  await answerDialog(app, 'Quit while recording?', 'Quit anyway')
  expect(await app.exited).toBe(0)
  expect(app.log).not.toContain('Terminate ack timed out')
})

test('a page prints a document with its footer, and the document runs and loads nothing', async () => {
  const requests: unknown[] = []
  // `push` returns the new length, so each request is noted and answered with its number in one
  // go.
  const server = createServer((request, response) => response.end(String(requests.push(request.url))))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  const secret = join(temporaryFolder(), 'secret.txt')
  writeFileSync(secret, 'A secret')
  const html = `<h1>Café meeting</h1><script>document.write('A script ran')</script>
    <img src="http://127.0.0.1:${(server.address() as AddressInfo).port}/pixel.png"><iframe src="file://${secret}"></iframe>
    <p style="break-before: page">Action items</p>`

  const { page } = await launchApp()
  await page.locator('input[type=email]').waitFor()
  const reply = await page.evaluate((request) => desktopAPI.file.htmlToPdf(request), { html, footer: 'Q&A <b>' })
  if (!reply.success) throw new Error(reply.error)

  const text = execFileSync('pdftotext', ['-layout', '-', '-'], { input: Buffer.from(reply.data, 'base64') }).toString()
  // The footer's `<b>` is printed as text, not taken for markup, and each of the two pages has its
  // number. The exact comparison also rules out the words of the script and of the local file.
  expect(text.replaceAll(/\s+/g, ' ').trim()).toBe('Café meeting Q&A <b> 1/2 Action items Q&A <b> 2/2')
  expect(requests).toEqual([])
})
