/*
 * Runs the application's life from start to exit, with the supervisor looking after the browser
 * and the host starting and ending beside it. `start` brings both up at once; `quit`, `terminate`
 * and a browser that is lost all lead into `#end`, which saves, closes windows, stops the browser,
 * frees the lock and relaunches. `#isEnding` ties these paths together: it lets `#end` run once,
 * turns new instances away and keeps a start that was cut short from counting as failed. Folders
 * have to be chosen before the lock is requested and before `start`, since both read them.
 */
import { spawn } from 'node:child_process'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Emitter } from '@shared/events'
import type { Platform } from '@shared/launch-values'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { AppEvents, FolderName, GpuInfo, ProcessMetrics, ShellApp, StartOptions } from '../api'
import { killAudioService, type MemoryReader, readGpuInfo, readProcessMetrics } from '../browser/diagnostics'
import type { BrowserSupervisor } from '../browser-supervisor'
import { isAllowed } from '../cancellable'
import { throughItsBundle } from '../desktop/registration'
import { appDataFolder, downloadsFolder } from './folders'
import { preferredLanguages } from './languages'
import { type InstanceLock, takeInstanceLock } from './single-instance'

interface AppFacts {
  name: string
  version: string
  isPackaged: boolean
  applicationFolder: string
  platform: Platform
  environment: NodeJS.ProcessEnv
  /** Where the system answers only a thread of ours. */
  readMemory?: MemoryReader
}

/** A page that is busy, or that waits for the network, is not waited for any longer. */
const LAST_SAVE_LIMIT_MS = 2 * SECOND

/** Who has something to store adds a promise to the event's `detail`. */
const SAVE_NOW = `(() => {
  const saving = []
  dispatchEvent(new CustomEvent('quitting', { detail: saving }))
  return Promise.allSettled(saving).then(() => null)
})()`

/** What starts and ends together with the application, beside the supervisor. */
interface AppHost {
  /**
   * Runs at the same time as the supervisor's start, so it cannot count on a browser being there
   * yet.
   */
  start(options: StartOptions): Promise<void>
  exit(): void
}

export class DesktopApp extends Emitter<AppEvents> implements ShellApp {
  readonly name: string
  readonly version: string
  readonly platform: Platform
  readonly isPackaged: boolean
  readonly isWindowsStore = process.platform === 'win32' && /\\WindowsApps\\/i.test(process.execPath)
  /** That store takes no application that starts another one's browser. */
  readonly isMacAppStore = false
  readonly command = process.argv.slice(0, 2)
  /**
   * What follows the program and its script. These arguments are handed to an instance that is
   * already running.
   */
  readonly argv = process.argv.slice(2)
  readonly #chosenFolders: { userData?: string; sessionData?: string } = {}
  #lock: InstanceLock | null = null
  #relaunchCommand: string[] | null = null
  #isEnding = false

  constructor(
    private readonly facts: AppFacts,
    private readonly supervisor: BrowserSupervisor,
    private readonly host: AppHost,
  ) {
    super()
    this.name = facts.name
    this.version = facts.version
    this.platform = facts.platform
    this.isPackaged = facts.isPackaged
    supervisor.on('restarted', () => this.emit('browser-restarted'))
    // The exit code is only noted here, so `#end` can still release the lock and relaunch. The
    // event's `preventDefault` does nothing, because this end cannot be refused.
    supervisor.on('lost', () => {
      process.exitCode = 1
      // Without a browser there is nothing left to save and nobody to ask.
      this.emit('before-quit', { preventDefault() {} })
      void this.#end({ hasPages: false })
    })
  }

  getLocale(): string {
    return this.getPreferredLanguages()[0] ?? 'en-US'
  }

  getPreferredLanguages(): string[] {
    return preferredLanguages(this.facts.environment)
  }

  getBrowserVersion(): string {
    return this.supervisor.browserVersion
  }

  /**
   * Defaults build on each other: `sessionData` falls back to `userData`, and that to a folder
   * with the application's name below `appData`. On Linux, HOME `/home/a` and the name `demo` give
   * `/home/a/.config/demo` for both, unless XDG_CONFIG_HOME is set.
   */
  getFolder(name: FolderName): string {
    const { platform, environment, applicationFolder } = this.facts
    switch (name) {
      case 'appData':
        return appDataFolder(platform, environment)
      case 'userData':
        return this.#chosenFolders.userData ?? join(this.getFolder('appData'), this.name)
      case 'sessionData':
        return this.#chosenFolders.sessionData ?? this.getFolder('userData')
      case 'temp':
        return tmpdir()
      case 'downloads':
        return downloadsFolder(platform, environment)
      case 'application':
        return applicationFolder
      case 'resources':
        return join(applicationFolder, 'resources')
    }
  }

  /**
   * Counts for later lookups only. A lock already taken or a browser already started stays with
   * the old folder.
   */
  setFolder(name: 'userData' | 'sessionData', path: string): void {
    this.#chosenFolders[name] = path
  }

  async requestSingleInstanceLock(): Promise<boolean> {
    // A lock once taken is kept, so a further call answers true without taking another; after a
    // null the next call tries again. Answering false while ending makes the new process wait for
    // the lock instead of handing its arguments to an instance about to go.
    this.#lock ??= await takeInstanceLock(this.getFolder('userData'), this.argv, (argv) => {
      if (!this.#isEnding) this.emit('second-instance', argv)
      return !this.#isEnding
    })
    return this.#lock !== null
  }

  async start(options: StartOptions): Promise<{ inspectUrl: string | null }> {
    try {
      const [inspectUrl] = await Promise.all([
        this.supervisor.start(this.getFolder('sessionData'), options),
        this.host.start(options),
      ])
      return { inspectUrl }
    } catch (error) {
      // Needed also when only the host has failed: the browser may be running by then and would be
      // left over.
      await this.supervisor.stop()
      // A start that our own quit has cut short has not failed; the process is about to end.
      if (this.#isEnding) return new Promise(() => {})
      throw error
    }
  }

  quit(): void {
    // Once the end has begun, listeners are not asked again and can no longer refuse.
    if (!this.#isEnding && isAllowed((event) => this.emit('before-quit', event))) void this.#end()
  }

  /** Listeners get the chance to finish their work first. If none takes over, this is an ordinary quit. */
  terminate(): void {
    if (isAllowed((event) => this.emit('terminate-requested', event))) this.quit()
  }

  relaunchAfterQuit(command: string[]): void {
    this.#relaunchCommand = command
  }

  /**
   * Like the two methods below, it rejects before `start` has a browser, and waits for the new one
   * while a dead browser is being replaced.
   */
  async getGpuInfo(): Promise<GpuInfo> {
    return readGpuInfo(await this.supervisor.devtools())
  }

  async getProcessMetrics(): Promise<ProcessMetrics[]> {
    return readProcessMetrics(await this.supervisor.devtools(), this.facts.readMemory)
  }

  async reconnectSound(): Promise<boolean> {
    return killAudioService(await this.supervisor.devtools())
  }

  async #end({ hasPages = true } = {}): Promise<void> {
    if (this.#isEnding) return
    this.#isEnding = true
    if (hasPages) {
      // The limit holds for all pages together, not for each. A page that fails to save does not
      // cut short the others.
      const saving = this.supervisor.windows.all().map(({ page }) => page.evaluate(SAVE_NOW))
      await settlesWithin(Promise.allSettled(saving), LAST_SAVE_LIMIT_MS)
    }
    // `close` gives listeners their event; `destroy` then takes the window even if one of them has
    // cancelled it.
    for (const window of this.supervisor.windows.all()) {
      window.close()
      window.destroy()
    }
    await this.supervisor.stop()
    const lastWork: Promise<unknown>[] = []
    // Work must be handed over while the event is being emitted: the list is read right
    // afterwards, and a later promise is not waited for. There is no time limit here.
    this.emit('will-quit', { waitUntil: (work) => lastWork.push(work) })
    await Promise.allSettled(lastWork)
    // Released only after the last work, so that a waiting process does not start on the same
    // folder while this one still writes. The relaunch comes after it, or the new process would
    // find the lock held.
    this.#lock?.release()
    this.#relaunch()
    this.host.exit()
  }

  #relaunch(): void {
    if (!this.#relaunchCommand) return
    const command = this.#relaunchCommand
    const [program = '', ...args] = this.platform === 'darwin' ? throughItsBundle(command) : command
    // Detached, without shared streams and unreferenced, the new process outlives this one and
    // does not hold up its exit.
    spawn(program, args, { env: this.facts.environment, detached: true, stdio: 'ignore' }).unref()
  }
}
