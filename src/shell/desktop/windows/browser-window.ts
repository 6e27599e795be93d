import { becomesTrueWithin } from '@node/waiting'
import { Emitter } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import type { Appearance, SystemWindow, WindowCatcher } from '../../windows/system-window'
import type { DesktopThread } from './thread'

/** A slow computer needs long. A window that came later would be taken for the next one. */
const APPEARANCE_TIMEOUT_MS = 20 * SECOND
/** Windows tells other programs nothing of a window. */
const CHECK_INTERVAL_MS = 500

/** Finds the browser's new windows. They are opened one at a time, so that each new one is the one we wait for. */
export class WindowsCatcher implements WindowCatcher {
  readonly features = ['hide', 'always-on-top'] as const
  #last: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly thread: DesktopThread,
    private readonly getBrowserPid: () => number | undefined,
  ) {}

  catchWindow(_name: string, open: () => Promise<void>): Promise<SystemWindow | null> {
    const caught = this.#last.then(() => this.#catch(open))
    this.#last = caught.catch(() => {})
    return caught
  }

  async #catch(open: () => Promise<void>): Promise<SystemWindow | null> {
    const before = await this.#list()
    await open()
    const browser = this.getBrowserPid()
    let found: number | undefined
    await becomesTrueWithin(APPEARANCE_TIMEOUT_MS, async () => {
      found = (await this.#list()).find((window) => !before.includes(window))
      // A browser that has died since opens none.
      return found !== undefined || this.getBrowserPid() !== browser
    })
    if (found === undefined) return null
    const window = new BrowserWindow(this.thread, found)
    await window.hide()
    return window
  }

  async #list(): Promise<number[]> {
    const pid = this.getBrowserPid()
    return pid === undefined ? [] : this.thread.call('listWindowsOf', pid)
  }
}

/** The frame stays: the browser draws it. */
class BrowserWindow extends Emitter<{ changed: [] }> implements SystemWindow {
  readonly #timer = setInterval(() => this.emit('changed'), CHECK_INTERVAL_MS).unref()

  constructor(
    private readonly thread: DesktopThread,
    readonly id: number,
  ) {
    super()
  }

  show({ isOnTop, skipsTaskbar }: Appearance): Promise<void> {
    return this.thread.call('showWindow', this.id, isOnTop, skipsTaskbar)
  }

  hide(): Promise<void> {
    return this.thread.call('hideWindow', this.id)
  }

  activate(): void {
    this.thread.tell('activateWindow', this.id)
  }

  hasInputFocus(): Promise<boolean> {
    return this.thread.call('isForeground', this.id)
  }

  setOnTop(on: boolean): void {
    this.thread.tell('setOnTop', this.id, on)
  }

  setOpacity(opacity: number): void {
    this.thread.tell('setOpacity', this.id, opacity)
  }

  /** The browser keeps to the smallest size of its own. */
  async limitSize(): Promise<void> {}

  dispose(): void {
    clearInterval(this.#timer)
  }
}
