/*
 * Opens each window at a launch address of its own, and recognises the browser's new target by
 * that address. `open` registers the address, has the browser make the window, and waits until the
 * target is attached. The page is then prepared while still empty, and only afterwards sent to its
 * real content. Headless runs create the target by protocol; others forward a command line to the
 * running browser, through its socket or by starting the program again.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFile, readlink } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { BrowserProcess } from '@node/browser/browser-process'
import type { DevToolsSession } from '@node/browser/devtools'
import type { TargetInfo } from '@node/browser/protocol'
import { profileSwitches } from '@node/browser/switches'
import { becomesTrueWithin } from '@node/waiting'
import { deferred } from '@shared/deferred'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { WindowContent } from '../api'
import { PAGE_ORIGIN } from '../injected/protocol'
import { launchUrlFor, type PageServer } from '../server/page-server'
import { BrowserFrame } from './browser-frame'
import type { SystemWindow, WindowCatcher } from './system-window'

const OPEN_TIMEOUT_MS = 60 * SECOND

/** Everything by which an open window is controlled. */
export interface NativeWindow {
  session: DevToolsSession
  frame: BrowserFrame
  system: SystemWindow | null
  openDevTools(): void
  close(): void
}

/** Resolves once the page has processed every command. */
type Attach = (session: DevToolsSession, frameId: string) => Promise<unknown>

/** Opens windows in one run of the browser, and closes any that we did not ask for. */
export class WindowBrowser {
  /**
   * Keyed by launch address. An entry is removed by the first target that matches it, so a second
   * one with the same address is closed.
   */
  readonly #expected = new Map<string, (session: DevToolsSession, targetId: string) => void>()
  readonly #hasCookie: Promise<unknown>

  constructor(
    readonly process: BrowserProcess,
    server: PageServer,
    private readonly catcher: WindowCatcher | null,
    private readonly isHeadless: boolean,
  ) {
    const { devtools } = process
    // A failure is swallowed, as the first navigation of every window waits for this.
    this.#hasCookie = devtools.send('Storage.setCookies', { cookies: [server.cookie] }).catch(() => {})
    const permissions = [
      'audioCapture',
      'clipboardReadWrite',
      'clipboardSanitizedWrite',
      'durableStorage',
      'wakeLockScreen',
    ]
    devtools.post('Browser.grantPermissions', { origin: PAGE_ORIGIN, permissions })
    devtools.on('attached', (session, target) => this.#receive(session, target))
  }

  /** `attach` gets the page before anything has run in it. */
  async open(id: number, content: WindowContent, attach: Attach): Promise<NativeWindow> {
    // `process` is our own here, not the browser's: window 3 of process 4120 is named "4120-3".
    const name = `${process.pid}-${id}`
    const attached = deferred<{ session: DevToolsSession; targetId: string }>()
    const launchUrl = launchUrlFor(name)
    // Must be registered before the launch, because the target can attach while that is still
    // running, and an unknown one is closed.
    this.#expected.set(launchUrl, (session, targetId) => {
      // Only now is it certain that our script comes before the page's, and that we miss none of its events.
      void Promise.all([attach(session, targetId), this.#hasCookie]).then(() => {
        session.post('Page.navigate', { url: addressOf(content) })
      })
      attached.resolve({ session, targetId })
    })

    const system = await this.#launch(name, launchUrl, 'url' in content)
    // The time starts to count only when the launch has returned.
    if (!(await settlesWithin(attached.promise, OPEN_TIMEOUT_MS))) throw new Error('The browser opened no window')
    const { session, targetId } = await attached.promise
    const { devtools } = this.process
    const { windowId } = await devtools.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId })
    const frame = new BrowserFrame(devtools, windowId)
    if (this.isHeadless) await frame.leaveOutToolbars().catch(() => {})
    return {
      session,
      frame,
      system,
      openDevTools: () => devtools.post('Target.openDevTools', { targetId }),
      close: () => devtools.post('Target.closeTarget', { targetId }),
    }
  }

  /** The port that `inspectPages` opened. */
  async readInspectPort(): Promise<number> {
    const file = join(this.process.profileFolder, 'DevToolsActivePort')
    // A missing or empty file gives NaN, which is not above 0, so the polling goes on. Parsing
    // stops at the end of the first line's digits.
    const read = async () => Number.parseInt(await readFile(file, 'utf8').catch(() => ''), 10)
    await becomesTrueWithin(OPEN_TIMEOUT_MS, async () => (await read()) > 0)
    return read()
  }

  async #launch(name: string, url: string, hasOwnStorage: boolean): Promise<SystemWindow | null> {
    if (this.isHeadless) {
      const { devtools } = this.process
      // Content from a `url` gets a browser context of its own, apart from the storage of our
      // pages.
      const context = hasOwnStorage
        ? await devtools.send<{ browserContextId: string }>('Target.createBrowserContext')
        : {}
      await devtools.send('Target.createTarget', { url, newWindow: true, ...context })
      return null
    }
    // Browsers differ in the name of the switch for a private window, so both are passed.
    const open = () =>
      forwardCommandLine(this.process, [`--app=${url}`, ...(hasOwnStorage ? ['--incognito', '--inprivate'] : [])])
    return this.catcher ? this.catcher.catchWindow(name, open) : open().then(() => null)
  }

  #receive(session: DevToolsSession, { url, targetId }: TargetInfo): void {
    const attach = this.#expected.get(url)
    this.#expected.delete(url)
    // Called before the target is allowed to run, so that `attach` can send its commands first.
    attach?.(session, targetId)
    session.post('Runtime.runIfWaitingForDebugger')
    // Developer tools are targets that nobody registered either, but they must stay open.
    if (!attach && !url.startsWith('devtools:')) this.process.devtools.post('Target.closeTarget', { targetId })
  }
}

/**
 * The file `pages/a.html` with query `id` 7 and hash `top` becomes `/pages/a.html?id=7#top` under
 * our origin. Without query and hash both parts stay empty.
 */
function addressOf(content: WindowContent): string {
  if ('url' in content) return new URL(content.url).href
  const { file, query, hash } = content
  const url = new URL(file, PAGE_ORIGIN)
  url.search = String(new URLSearchParams(query))
  url.hash = hash ?? ''
  return url.href
}

/**
 * Gives the running browser a command line, as starting it again would. The protocol has no command for a window
 * without tabs and address bar, but a command line has. Telling its socket directly saves the second start's 120 ms.
 */
async function forwardCommandLine({ program, profileFolder }: BrowserProcess, switches: string[]): Promise<void> {
  // The same profile switches as the running browser has, so that a second start finds it.
  const args = [...profileSwitches(profileFolder), ...switches]
  // Any failure, such as a missing link or a refused connection, leads to the slower way: a real
  // second start. That one is awaited only until the process exists, not until it ends.
  if (await tellSocket(profileFolder, [program.path, ...args]).catch(() => false)) return
  await once(spawn(program.path, args, { env: program.environment, stdio: 'ignore' }), 'spawn')
}

/**
 * `SingletonSocket` is a link to the real socket. The parts are joined by NUL characters, and
 * ending our side marks the message as complete while the answer can still be read.
 */
async function tellSocket(profileFolder: string, commandLine: string[]): Promise<boolean> {
  const socket = connect(await readlink(join(profileFolder, 'SingletonSocket')))
  socket.end(['START', profileFolder, ...commandLine].join('\0'))
  return (await text(socket)) === 'ACK'
}
