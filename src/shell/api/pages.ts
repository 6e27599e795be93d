import type { PdfOptions } from '@node/browser/print-to-pdf'
import type { Listenable, Unsubscribe } from '@shared/events'
import type { FindResult } from '@shared/find-result'
import type { KeyChord } from '@shared/key-chords'
import type { Cancellable } from './app'
import type { ScreenCaptureHandler } from './capture'
import type { ShellWindow } from './windows'

export type { KeyChord, PdfOptions }

export interface PageEvents {
  'load-finished': []
  'load-failed': [reason: string]
  /** A foreign site is about to leave for another address. A page of our own never may, and reports `open-link`. */
  'will-navigate': [event: Cancellable, url: string]
  /** A new document took the main frame, by a reload too. */
  navigated: [url: string]
  /** A link to the outside, or a request for a new window. No window is ever opened for it. */
  'open-link': [url: string]
  /** The page's process is gone; the window stays, and `reload` brings the page back. */
  crashed: []
  unresponsive: []
  destroyed: []
  console: [level: 'debug' | 'info' | 'warning' | 'error', text: string]
  'found-in-page': [result: FindResult]
  /** The wheel was turned with Control held. */
  'zoom-requested': [direction: 'in' | 'out']
}

export interface ShellPage extends Listenable<PageEvents> {
  /** Stays the same across reloads. */
  readonly id: number
  readonly window: ShellWindow
  readonly hasBridge: boolean
  isDestroyed(): boolean
  /** Returns false when no page is there to take it; throws only for arguments that cannot be copied. */
  push(channel: string, args: unknown[]): boolean
  /** Waits for the first load; after that the page gets it at once, even while the caller blocks the event loop. */
  evaluate(expression: string): Promise<unknown>
  /** Also brings back a page that crashed or hangs. */
  reload(): void
  /** In bytes. Unlike `performance.memory`, `v8Heap` leaves out buffers, which count as `external`. */
  getHeapUsage(): Promise<{ v8Heap: number; external?: number; blinkAllocated?: number } | null>
  getProcessId(): Promise<number | null>
  /**
   * The page never sees these keys; a modifier that a chord does not name must be up. The browser does not act on
   * its own keys (reload, print, new tab, save …) in any case.
   */
  interceptKeys(chords: KeyChord[], listener: (chord: KeyChord) => void): Unsubscribe
  /**
   * Decides on the page's `getDisplayMedia` in place of the handler before it, which is back once this one is taken
   * away. Without any, requests are refused; those of frames always are.
   */
  handleScreenCapture(handler: ScreenCaptureHandler): Unsubscribe
  getZoomFactor(): number
  setZoomFactor(factor: number): void
  /** `findNext` steps on among the matches of the same text. Returns the request id that the result carries. */
  findInPage(text: string, options: { forward: boolean; findNext: boolean }): number
  stopFindInPage(): void
  /** The path of a picked or dropped file, by the name of `PageTransport.nameFile`; "" when the page made it. */
  getPathOfFile(name: string): Promise<string>
  /**
   * Lets the page read a file as if the person had picked it: the browser streams it from the disk. Returns the name
   * for `PageTransport.takeFile`.
   */
  giveFile(path: string): Promise<string>
}

export interface ShellPages {
  /** Serves requests and one-way messages of a channel. Only the top frame of our own origin can call. */
  handle(channel: string, handler: (caller: ShellPage, ...args: unknown[]) => unknown): Unsubscribe
  /** What pages that load from now on can read at once. */
  setLaunchValues(values: unknown): void
  /** Serves the requests of our pages whose path begins with `prefix`; bodies are streamed. */
  route(prefix: string, handler: (request: Request) => Response | Promise<Response>): Unsubscribe
  /** Prints a document in a session of its own: no scripts, no bridge, no permissions, nothing loaded from outside. */
  printToPdf(html: string, options: PdfOptions): Promise<Uint8Array>
}
