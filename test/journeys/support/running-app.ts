import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import type { BridgeGlobals } from '@bridge/install'
import { childrenOf, commandOf } from '@test/fixtures/child-processes'
import { waitUntil } from '@test/fixtures/wait-until'
import { type Browser, chromium, type Page } from 'playwright-core'
import { installInspectableBrowser, readInspectAddress } from './inspectable-browser'
import { MainControl } from './main-control'

declare global {
  /** For code that `page.evaluate` runs in the page. */
  var desktopAPI: BridgeGlobals['desktopAPI']
  var desktopLaunchValues: BridgeGlobals['desktopLaunchValues']
}

export const buildDir = resolve(process.env.QUORVEL_BUILD_DIR ?? 'dist')

/** On a busy machine the start of the application may take longer than half a minute. */
const WINDOW_TIMEOUT_MS = 60_000

export interface AppOptions {
  /** Holds the user-data folder and all else that the application writes. The same one means the same computer. */
  home: string
  /** Headless without one. */
  display?: { name: string }
  /** Another cloud service than the one that the application starts itself. */
  apiUrl?: string
  /** Runs the main process that takes orders through `control`, with the pages that `loadPageModules` needs. */
  controlled?: boolean
  /** What a person opens, for an installed copy. */
  entry?: string
  args?: string[]
  env?: Record<string, string>
}

export function userDataDirOf(home: string): string {
  return join(home, 'user-data')
}

/** The real application as a child of the test, cut off from the desktop of whoever runs the tests. */
export class RunningApp {
  readonly process: ChildProcess
  readonly userDataDir: string
  /** The exit code, or null after a signal. */
  readonly exited: Promise<number | null>
  readonly #openedFile: string
  readonly #control: MainControl | undefined
  readonly #isInstalledCopy: boolean
  #output = ''
  #browser: Browser | undefined

  constructor({ home, display, apiUrl, controlled, entry, args = [], env }: AppOptions) {
    this.userDataDir = userDataDirOf(home)
    this.#openedFile = join(home, 'opened.txt')
    this.#isInstalledCopy = entry !== undefined
    // Another one runs the application as on Windows: see `test/wine/journeys.mjs`.
    const node = process.env.NODE_FOR_JOURNEYS ?? process.execPath
    const built = [node, join(buildDir, controlled ? 'controlled/main' : 'main', 'index.js')] as const
    const [program, ...main] = entry ? [entry] : built
    const switches = [`--user-data-dir=${this.userDataDir}`, '--inspect-pages', ...(display ? [] : ['--headless'])]
    this.process = spawn(program, [...main, ...switches, ...args], {
      stdio: ['ignore', 'pipe', 'pipe', ...(controlled ? (['ipc'] as const) : [])],
      serialization: 'advanced',
      env: {
        HOME: home,
        LANG: 'en_US.UTF-8',
        PATH: [installOpener(home, this.#openedFile), process.env.PATH].join(delimiter),
        QUORVEL_BROWSER: entry ? installInspectableBrowser(home) : process.env.QUORVEL_BROWSER,
        QUORVEL_API_URL: apiUrl,
        // With a source, even an empty one, the service asks no publisher.
        QUORVEL_MODELS_SOURCE: join(home, 'models-source'),
        DISPLAY: display?.name,
        PULSE_SERVER: `unix:${join(home, 'no-sound-server')}`,
        ...env,
      },
    })
    for (const stream of [this.process.stdout, this.process.stderr]) {
      stream?.on('data', (chunk) => {
        this.#output += chunk
      })
    }
    this.exited = new Promise((resolve) => this.process.once('exit', resolve))
    this.#control = controlled ? new MainControl(this.process) : undefined
  }

  /** Everything that the main process has printed. */
  get output(): string {
    return this.#output
  }

  /** The log file of the main process, with the lines of earlier runs in this data folder. */
  get log(): string {
    const path = join(this.userDataDir, 'logs', 'main.log')
    return existsSync(path) ? readFileSync(path, 'utf8') : ''
  }

  get isRunning(): boolean {
    return this.process.exitCode === null && this.process.signalCode === null
  }

  get control(): MainControl {
    if (!this.#control) throw new Error('Launch the application with `controlled: true`')
    return this.#control
  }

  /** What the application has handed to the person's own browser, oldest first. */
  openedOutside(): string[] {
    return existsSync(this.#openedFile) ? readFileSync(this.#openedFile, 'utf8').split('\n').filter(Boolean) : []
  }

  /** The first window whose address passes the test, as soon as there is one. */
  findPage(matches: (url: string, page: Page) => boolean): Promise<Page> {
    const find = async () => {
      if (!this.isRunning) throw new Error(`The application has ended:\n${this.#output}${this.log}`)
      const pages = (await this.#connect())?.contexts().flatMap((context) => context.pages())
      return pages?.find((page) => matches(page.url(), page))
    }
    return waitUntil('a window', find, WINDOW_TIMEOUT_MS)
  }

  mainPage(): Promise<Page> {
    return this.findPage(isApplicationPage)
  }

  /** The driver never trusts a crashed page again, nor one that it met while that was coming back. */
  reconnect(): Promise<Page> {
    const find = async () => {
      await this.#browser?.close()
      const pages = (await this.#connect())?.contexts().flatMap((context) => context.pages())
      return pages?.find((page) => isApplicationPage(page.url()))
    }
    return waitUntil('the main window', find, WINDOW_TIMEOUT_MS)
  }

  /** A further window on the pages. Needs `controlled`. */
  async openWindow(route: string): Promise<Page> {
    const known = (await this.mainPage()).context().pages()
    await this.control.openWindow(route)
    return this.findPage((url, page) => isApplicationPage(url) && !known.includes(page))
  }

  /** The orderly quit. */
  quit(): Promise<number | null> {
    this.process.kill('SIGTERM')
    return this.exited
  }

  /** The children of the main process whose command line matches. */
  childPids(command: RegExp, parent = this.process.pid): number[] {
    return childrenOf(parent).filter((pid) => command.test(commandOf(pid)))
  }

  /** `kill -9`. */
  async kill(): Promise<void> {
    this.process.kill('SIGKILL')
    await this.exited
  }

  /** `kill -9` of every process at once, as when the computer loses its power. */
  async killAll(): Promise<void> {
    const familyOf = (pid: number | undefined): (number | undefined)[] => [pid, ...childrenOf(pid).flatMap(familyOf)]
    spawnSync('kill', ['-9', ...familyOf(this.process.pid).map(String)])
    await this.exited
  }

  /** Ends it whatever it is doing. */
  async dispose(): Promise<void> {
    const force = setTimeout(() => this.process.kill('SIGKILL'), 3_000)
    await this.quit()
    clearTimeout(force)
  }

  async #connect(): Promise<Browser | undefined> {
    if (this.#browser?.isConnected()) return this.#browser
    const address = this.#isInstalledCopy
      ? readInspectAddress(this.userDataDir)
      : [...this.#output.matchAll(/^pages: (\S+)$/gm)].at(-1)?.[1]
    if (!address) return undefined
    this.#browser = await chromium.connectOverCDP(address, { timeout: 8_000 }).catch(() => undefined)
    for (const context of this.#browser?.contexts() ?? []) {
      context.setDefaultTimeout(60_000)
      // Without a listener the driver would answer the question by which a window refuses to close.
      context.on('dialog', () => {})
    }
    return this.#browser
  }
}

/** Small windows over the desktop have the same document. */
function isApplicationPage(url: string): boolean {
  return url.includes('/pages/index.html') && !/#\/(floating-recorder|live-captions)/.test(url)
}

/** Stands in for the system's way to open links, and returns the folder to put on the search path. */
function installOpener(home: string, openedFile: string): string {
  const folder = join(home, 'bin')
  const opener = join(folder, 'xdg-open')
  if (!existsSync(opener)) {
    mkdirSync(folder, { recursive: true })
    writeFileSync(opener, `#!/bin/sh\nprintf '%s\\n' "$1" >> '${openedFile}'\n`, { mode: 0o755 })
  }
  return folder
}
