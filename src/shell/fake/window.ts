/*
 * Keeps windows as plain state in memory and fires their events synchronously. `FakeWindows`
 * passes itself to each window it makes; the window takes displays and page handlers from there
 * and writes the focus back. The commands that show, hide, minimize, maximize or destroy go
 * through `#change`, whose result decides whether an event follows, so a repeated command stays
 * silent.
 */
import { Emitter } from '@shared/events'
import type { Rectangle } from '@shared/geometry'
import type { ShellDisplays, ShellWindow, ShellWindows, WindowEvents, WindowOptions } from '../api'
import { isAllowed } from '../cancellable'
import { firstBounds } from '../windows/first-bounds'
import { type FakeHandlers, FakePage } from './page'

export class FakeWindows extends Emitter<{ created: [window: ShellWindow] }> implements ShellWindows {
  /** Every window that was ever made, closed ones too. */
  readonly created: FakeWindow[] = []
  focusedWindow: FakeWindow | null = null

  constructor(
    readonly displays: ShellDisplays,
    readonly handlers: FakeHandlers,
  ) {
    super()
  }

  create(options: WindowOptions): FakeWindow {
    // Closed windows stay in `created`, so an id is never used twice: after two closed windows the
    // next one gets 3.
    const window = new FakeWindow(this.created.length + 1, options, this)
    this.created.push(window)
    // The window is listed by now, so a listener already finds it in `all()`.
    this.emit('created', window)
    return window
  }

  all(): FakeWindow[] {
    return this.created.filter((window) => !window.isDestroyed())
  }

  focused(): FakeWindow | null {
    // Hiding or destroying a window leaves `focusedWindow` set but clears its visibility, so it no
    // longer counts as focused. A hidden one counts again once shown.
    return this.focusedWindow?.isVisible() ? this.focusedWindow : null
  }
}

/** Commands take effect, and fire their events, at once. Any event can be fired with `emit`. */
export class FakeWindow extends Emitter<WindowEvents> implements ShellWindow {
  hasDevToolsOpen = false
  readonly page: FakePage
  isAlwaysOnTop: boolean
  opacity = 1
  readonly #windows: FakeWindows
  readonly #is = { destroyed: false, visible: false, minimized: false, maximized: false, fullScreen: false }
  #normalBounds: Rectangle

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    windows: FakeWindows,
  ) {
    super()
    this.#windows = windows
    this.#is.visible = !options.hidden
    this.#normalBounds = firstBounds(options, windows.displays)
    this.isAlwaysOnTop = options.alwaysOnTop ?? false
    // The page reads the window's id and options while it is being built, so both must be set by
    // now.
    this.page = new FakePage(this, windows.handlers)
  }

  /** The first page has loaded. */
  finishLoading(): void {
    this.page.emit('load-finished')
    this.emit('ready-to-show')
  }

  show(): void {
    if (this.#change('visible', true)) this.emit('show')
  }

  hide(): void {
    if (this.#change('visible', false)) this.emit('hide')
  }

  focus(): void {
    this.#windows.focusedWindow = this
  }

  minimize(): void {
    if (this.#change('minimized', true)) this.emit('minimize')
  }

  restore(): void {
    if (this.#change('minimized', false)) this.emit('restore')
  }

  maximize(): void {
    if (this.#change('maximized', true)) this.emit('maximize')
  }

  unmaximize(): void {
    if (this.#change('maximized', false)) this.emit('unmaximize')
  }

  setFullScreen(on: boolean): void {
    if (this.#change('fullScreen', on)) this.emit(on ? 'enter-full-screen' : 'leave-full-screen')
  }

  setAlwaysOnTop(on: boolean): void {
    this.isAlwaysOnTop = on
  }

  setOpacity(opacity: number): void {
    this.opacity = opacity
  }

  setBounds(bounds: Rectangle): void {
    if (this.#is.destroyed) return
    const before = this.#normalBounds
    // Runs while the old bounds still hold, so an `unmaximize` listener sees those. The new bounds
    // are stored before `move` and `resize`, so listeners of either see position and size
    // together. Going from 800×600 at 0,0 to 800×600 at 10,0 fires only `move`.
    this.unmaximize()
    this.#normalBounds = bounds
    if (before.x !== bounds.x || before.y !== bounds.y) this.emit('move')
    if (before.width !== bounds.width || before.height !== bounds.height) this.emit('resize')
  }

  openDevTools(): void {
    this.hasDevToolsOpen = true
  }

  close(): void {
    if (!this.#is.destroyed && isAllowed((event) => this.emit('close', event))) this.destroy()
  }

  destroy(): void {
    // The flag is set before any event, so a listener that closes the window again changes nothing
    // and `closed` fires once.
    if (!this.#change('destroyed', true)) return
    // Written directly, because `#change` refuses everything once the window is destroyed. No
    // `hide` fires.
    this.#is.visible = false
    this.page.emit('destroyed')
    this.emit('closed')
  }

  isDestroyed(): boolean {
    return this.#is.destroyed
  }

  isVisible(): boolean {
    return this.#is.visible
  }

  isMinimized(): boolean {
    return this.#is.minimized
  }

  isMaximized(): boolean {
    return this.#is.maximized
  }

  isFullScreen(): boolean {
    return this.#is.fullScreen
  }

  getBounds(): Rectangle {
    // The normal bounds choose the display and stay untouched while the window fills it. Full
    // screen wins over maximized when both are set.
    const display = this.#windows.displays.matching(this.#normalBounds)
    if (this.#is.fullScreen) return display.bounds
    return this.#is.maximized ? display.workArea : this.#normalBounds
  }

  getNormalBounds(): Rectangle {
    return this.#normalBounds
  }

  #change(flag: 'destroyed' | 'visible' | 'minimized' | 'maximized' | 'fullScreen', value: boolean): boolean {
    // The flags are independent: minimizing a maximized window leaves it maximized for when it is
    // restored.
    if (this.#is.destroyed || this.#is[flag] === value) return false
    this.#is[flag] = value
    return true
  }
}
