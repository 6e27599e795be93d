import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { killChild } from '@node/processes/children'
import { AppError } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { answerWithin, settlesWithin } from '@shared/time/time-limit'
import { connectDevTools, type DevToolsSession } from './devtools'
import { profileSwitches } from './switches'

const START_TIMEOUT_MS = 60 * SECOND
const CLOSE_TIMEOUT_MS = 8 * SECOND
const KEPT_OUTPUT_LENGTH = 2000

export interface BrowserProgram {
  path: string
  environment: NodeJS.ProcessEnv
}

/** One run of the browser, driven through its pipe. It ends by itself when this process does. */
export class BrowserProcess {
  readonly devtools: DevToolsSession
  readonly exited: Promise<void>
  readonly #child: ChildProcess
  #lastOutput = ''

  constructor(
    readonly program: BrowserProgram,
    readonly profileFolder: string,
    switches: string[],
  ) {
    this.#child = spawn(program.path, ['--remote-debugging-pipe', ...profileSwitches(profileFolder), ...switches], {
      env: program.environment,
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // Ctrl+C in a terminal must reach us alone, so that we can end the pages in order.
      detached: process.platform !== 'win32',
    })
    const [, , errors, toBrowser, fromBrowser] = this.#child.stdio
    errors?.on('data', (chunk) => this.#keep(chunk))
    this.devtools = connectDevTools(toBrowser as Writable, fromBrowser as Readable)
    this.exited = new Promise<void>((resolve) => {
      this.#child.once('exit', () => resolve())
      this.#child.once('error', (error) => resolve(this.#keep(error.message)))
    }).then(() => this.devtools.detach())
  }

  get pid(): number | undefined {
    return this.#child.pid
  }

  /** Returns the browser's version once it takes commands. From then on each new page is paused until we resume it. */
  async whenReady(): Promise<string> {
    const attaching = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] }
    this.devtools.post('Target.setAutoAttach', attaching)
    const version = await answerWithin(this.devtools.send<{ product: string }>('Browser.getVersion'), START_TIMEOUT_MS)
    if (version) return version.product.replace(/^.*\//, '')
    await this.kill()
    throw new AppError('BROWSER_FAILED', `The browser ${this.program.path} did not start.\n${this.#lastOutput}`.trim())
  }

  /** Lets the browser write its storage first. */
  async close(): Promise<void> {
    this.devtools.post('Browser.close')
    if (!(await settlesWithin(this.exited, CLOSE_TIMEOUT_MS))) await this.kill()
  }

  /** With its helper processes, which would go on writing into the profile for a while. */
  kill(): Promise<void> {
    killChild(this.#child, 'SIGKILL', process.platform !== 'win32')
    return this.exited
  }

  #keep(output: unknown): void {
    this.#lastOutput = `${this.#lastOutput}${output}`.slice(-KEPT_OUTPUT_LENGTH)
  }
}
