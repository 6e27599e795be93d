import { AppError } from '@shared/errors'
import { Emitter, type Unsubscribe } from '@shared/events'
import { isSameChord } from '@shared/key-chords'
import { NO_HANDLER } from '@shared/page-transport'
import type { CaptureSource, KeyChord, PageEvents, ScreenCaptureHandler, ShellPage } from '../api'
import { isAllowed } from '../cancellable'
import { ScreenCaptureHandlers } from '../capture/handlers'
import type { FakeWindow } from './window'

export type FakeHandlers = Map<string, (caller: ShellPage, ...args: unknown[]) => unknown>

/** Any event can be fired with `emit`. */
export class FakePage extends Emitter<PageEvents> implements ShellPage {
  readonly id: number
  readonly hasBridge: boolean
  readonly pushes: { channel: string; args: unknown[] }[] = []
  readonly evaluated: string[] = []
  /** The paths of picked files, by the names that the page gave them. */
  readonly filePaths = new Map<string, string>()
  /** The running search; null after `stopFindInPage`. */
  search: { text: string; forward: boolean; findNext: boolean } | null = null
  reloadCount = 0
  answerEvaluate: (expression: string) => unknown = () => undefined
  readonly #captureHandlers = new ScreenCaptureHandlers()
  readonly #handlers: FakeHandlers
  readonly #interceptors = new Set<{ chords: KeyChord[]; listener: (chord: KeyChord) => void }>()
  #zoomFactor = 1
  #lastFindId = 0

  constructor(
    readonly window: FakeWindow,
    handlers: FakeHandlers,
  ) {
    super()
    this.id = window.id
    this.hasBridge = window.options.bridge ?? false
    this.#handlers = handlers
  }

  /** Calls the main process as this page. Arguments and reply are copied, as on the real connection. */
  async call<Reply = unknown>(channel: string, ...args: unknown[]): Promise<Reply> {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new AppError(NO_HANDLER, `Nothing serves ${channel}`)
    return structuredClone(await handler(this, ...structuredClone(args))) as Reply
  }

  /** The arguments of each push on a channel, oldest first. */
  pushed(channel: string): unknown[][] {
    return this.pushes.filter((push) => push.channel === channel).map((push) => push.args)
  }

  /** Returns whether the keys were kept from the page. */
  pressKeys(pressed: KeyChord): boolean {
    let isIntercepted = false
    for (const { chords, listener } of [...this.#interceptors]) {
      const chord = chords.find((each) => isSameChord(each, pressed))
      if (!chord) continue
      isIntercepted = true
      listener(chord)
    }
    return isIntercepted
  }

  /** A foreign site leaves for another address. Returns whether it was allowed to. */
  navigate(url: string): boolean {
    const allowed = isAllowed((event) => this.emit('will-navigate', event, url))
    if (allowed) this.emit('navigated', url)
    return allowed
  }

  isDestroyed(): boolean {
    return this.window.isDestroyed()
  }

  push(channel: string, args: unknown[]): boolean {
    if (this.isDestroyed() || !this.hasBridge) return false
    this.pushes.push({ channel, args: structuredClone(args) })
    return true
  }

  async evaluate(expression: string): Promise<unknown> {
    this.evaluated.push(expression)
    return this.answerEvaluate(expression)
  }

  reload(): void {
    this.reloadCount++
  }

  async getHeapUsage(): Promise<null> {
    return null
  }

  async getProcessId(): Promise<number | null> {
    return this.isDestroyed() ? null : 1000 + this.id
  }

  interceptKeys(chords: KeyChord[], listener: (chord: KeyChord) => void): Unsubscribe {
    const interceptor = { chords, listener }
    this.#interceptors.add(interceptor)
    return () => void this.#interceptors.delete(interceptor)
  }

  handleScreenCapture(handler: ScreenCaptureHandler): Unsubscribe {
    return this.#captureHandlers.add(handler)
  }

  /** Asks as `getDisplayMedia` would, and returns the source that the page would get. */
  requestScreenCapture(request = { hasSound: false }): Promise<CaptureSource | null> {
    return this.#captureHandlers.decide(request)
  }

  getZoomFactor(): number {
    return this.#zoomFactor
  }

  setZoomFactor(factor: number): void {
    this.#zoomFactor = factor
  }

  findInPage(text: string, options: { forward: boolean; findNext: boolean }): number {
    this.search = { text, ...options }
    return ++this.#lastFindId
  }

  stopFindInPage(): void {
    this.search = null
  }

  async getPathOfFile(name: string): Promise<string> {
    return this.filePaths.get(name) ?? ''
  }

  async giveFile(path: string): Promise<string> {
    return path
  }
}
