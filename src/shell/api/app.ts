import type { Listenable } from '@shared/events'
import type { Platform } from '@shared/launch-values'

export interface Cancellable {
  preventDefault(): void
}

export interface AppEvents {
  /** The program was started again; these are that start's arguments. */
  'second-instance': [argv: string[]]
  /** SIGTERM or SIGHUP: nobody is there to answer a question. A listener that cancels it must call `quit` itself. */
  'terminate-requested': [event: Cancellable]
  /** Can be cancelled. Not awaited: a listener that asks a question cancels first and quits again later. */
  'before-quit': [event: Cancellable]
  /** All windows are closed and the browser has written its storage. The process ends when the work given to `waitUntil` has settled. */
  'will-quit': [event: { waitUntil(work: Promise<unknown>): void }]
  /** The browser process died and took every window with it. A new one is ready for new windows. */
  'browser-restarted': []
  /** A click on the Dock icon. Never fired by the real shell, whose Dock icon is the browser's. */
  activate: []
}

export type FolderName = 'appData' | 'userData' | 'sessionData' | 'temp' | 'downloads' | 'application' | 'resources'

export interface StartOptions {
  headless?: boolean
  /** Opens a debugging port beside the pipe, for tests. */
  inspectPages?: boolean
  /** A WAV file that stands in for the microphone. */
  fakeMicrophone?: string
  hardwareAcceleration?: boolean
  /** Base64 SHA-256 hashes of public keys whose certificates the pages accept. */
  trustedKeyHashes?: string[]
}

export interface GpuInfo {
  featureStatus: Record<string, string>
  devices: { name: string; driver: string; active: boolean }[]
  auxAttributes: Record<string, unknown>
}

export interface ProcessMetrics {
  type: string
  pid: number
  workingSetBytes?: number
  peakWorkingSetBytes?: number
  privateBytes?: number
}

export interface ShellApp extends Listenable<AppEvents> {
  readonly name: string
  readonly version: string
  readonly platform: Platform
  readonly isPackaged: boolean
  readonly isWindowsStore: boolean
  readonly isMacAppStore: boolean
  /** The command that starts this application. */
  readonly command: string[]
  /** The arguments of this start, without the command. */
  readonly argv: string[]
  getLocale(): string
  getPreferredLanguages(): string[]
  getBrowserVersion(): string
  getFolder(name: FolderName): string
  /** Only before the lock is taken. */
  setFolder(name: 'userData' | 'sessionData', path: string): void
  /** False when another instance has this user-data folder; that one then got our arguments. */
  requestSingleInstanceLock(): Promise<boolean>
  /**
   * Starts the browser and the page server. Windows can be made once it has resolved. Rejects with a sentence for the
   * person, under the code `NO_SCREEN`, `NO_BROWSER` or `BROWSER_FAILED`.
   */
  start(options: StartOptions): Promise<{ inspectUrl: string | null }>
  /** `before-quit`, then every window closes, then `will-quit`. SIGINT calls it too. */
  quit(): void
  /** Starts `command` once this process has quit. */
  relaunchAfterQuit(command: string[]): void
  getGpuInfo(): Promise<GpuInfo>
  getProcessMetrics(): Promise<ProcessMetrics[]>
  /** On Linux, has the browser connect to the sound server anew. It ends every page's sound. Returns whether it could. */
  reconnectSound(): Promise<boolean>
}
