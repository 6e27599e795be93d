/*
 * Plays the application without starting anything. Most methods answer from fields that a test can
 * assign, and starting or relaunching only notes what was asked for. Quitting is the one real
 * sequence: it asks the listeners, closes the windows that it shares with the rest of the fake
 * shell, and then announces the end.
 */
import { join } from 'node:path'
import { Emitter } from '@shared/events'
import type { Platform } from '@shared/launch-values'
import type { AppEvents, FolderName, GpuInfo, ProcessMetrics, ShellApp, StartOptions } from '../api'
import { isAllowed } from '../cancellable'
import type { FakeWindows } from './window'

/** The application in memory: its facts can be assigned, and any event can be fired with `emit`. */
export class FakeApp extends Emitter<AppEvents> implements ShellApp {
  name = 'Quorvel Desktop'
  version = '1.2.3'
  platform: Platform = 'linux'
  isPackaged = false
  isWindowsStore = false
  isMacAppStore = false
  command = ['/opt/quorvel/quorvel']
  argv: string[] = []
  languages = ['en-US']
  /**
   * Decides whether the request for the single instance lock succeeds.
   */
  isFirstInstance = true
  gpuInfo: GpuInfo = { featureStatus: {}, devices: [], auxAttributes: {} }
  processMetrics: ProcessMetrics[] = []
  /**
   * The record stays the same object, but its entries can be changed.
   */
  readonly folders: Record<FolderName, string>
  startedWith: StartOptions | null = null
  relaunchCommand: string[] | null = null
  hasQuit = false
  readonly #windows: FakeWindows

  constructor(root: string, windows: FakeWindows) {
    super()
    this.#windows = windows
    // User and session data begin in the same folder, yet moving one leaves the other where it is.
    this.folders = {
      appData: root,
      userData: join(root, 'user-data'),
      sessionData: join(root, 'user-data'),
      temp: join(root, 'temp'),
      downloads: join(root, 'downloads'),
      application: join(root, 'application'),
      resources: join(root, 'application', 'resources'),
    }
  }

  getLocale(): string {
    // An empty list of languages still gives a locale.
    return this.languages[0] ?? 'en-US'
  }

  getPreferredLanguages(): string[] {
    return this.languages
  }

  getBrowserVersion(): string {
    return '150.0.0.0'
  }

  getFolder(name: FolderName): string {
    return this.folders[name]
  }

  setFolder(name: 'userData' | 'sessionData', path: string): void {
    this.folders[name] = path
  }

  async requestSingleInstanceLock(): Promise<boolean> {
    return this.isFirstInstance
  }

  async start(options: StartOptions): Promise<{ inspectUrl: string | null }> {
    this.startedWith = options
    return { inspectUrl: null }
  }

  quit(): void {
    // A listener to 'before-quit' can call it off, and then the windows stay and a later attempt
    // asks again. After a completed quit further calls do nothing.
    if (this.hasQuit || !isAllowed((event) => this.emit('before-quit', event))) return
    // Set before the windows close, so that a listener which quits again when its window closes
    // does not start a second round.
    this.hasQuit = true
    for (const window of this.#windows.all()) {
      // Closing comes first so that listeners hear of it; destroying follows whatever they decide.
      window.close()
      window.destroy()
    }
    // Promises handed to waitUntil are dropped, so a test has to await such work itself.
    this.emit('will-quit', { waitUntil() {} })
  }

  relaunchAfterQuit(command: string[]): void {
    this.relaunchCommand = command
  }

  async getGpuInfo(): Promise<GpuInfo> {
    return this.gpuInfo
  }

  async getProcessMetrics(): Promise<ProcessMetrics[]> {
    return this.processMetrics
  }

  async reconnectSound(): Promise<boolean> {
    return false
  }
}
