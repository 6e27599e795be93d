/*
 * Holds one window's cached state and turns calls from the application, signals from its page and
 * readings from its driver into commands and events. Commands go to a driver that is handed the
 * promise of the native window, so callers may use the window before the browser has opened it.
 * Readings pass through the shape, which updates the cached bounds and names the changes to emit.
 * Focus reported by the page is held back until the window is visible and, where there is a system
 * window, has the key input. Destruction is final and happens once.
 */
import { becomesTrueWithin } from '@node/waiting'
import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { Point, Rectangle } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { ShellDisplays, ShellWindow, WindowEvents, WindowOptions } from '../api'
import { isAllowed } from '../cancellable'
import type { Screens } from '../displays/screens'
import type { Edge, PageSignal } from '../injected/protocol'
import { AppPage, type PageServices } from '../pages/app-page'
import type { FrameReading } from './browser-frame'
import { type Drag, draggedBounds, pulledLoose } from './drag'
import { firstBounds } from './first-bounds'
import type { NativeWindow, WindowBrowser } from './window-browser'
import { WindowDriver } from './window-driver'
import { WindowShape } from './window-shape'

/** A page that takes longer is shown while it loads. */
const FIRST_LOAD_TIMEOUT_MS = 2 * SECOND
const INPUT_FOCUS_TIMEOUT_MS = 30 * SECOND

export interface WindowServices extends PageServices {
  browser: Promise<WindowBrowser>
  displays: ShellDisplays
  screens: Screens
  isHeadless: boolean
  onFocusChange(window: AppWindow, hasFocus: boolean): void
}

/** A window as the application sees it: getters return cached state, and its driver does the work. */
export class AppWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly page: AppPage
  readonly #options: WindowOptions
  readonly #services: WindowServices
  readonly #shape: WindowShape
  readonly #driver: WindowDriver
  #isDestroyed = false
  #isVisible = false
  /**
   * The page's last report, kept while the window is hidden, so that `show` can confirm it again.
   */
  #pageHasFocus = false
  /**
   * Where the last drag began. It is not moved along with the pointer, so rounding errors cannot
   * add up.
   */
  #drag: Drag | null = null

  constructor(
    readonly id: number,
    options: WindowOptions,
    services: WindowServices,
  ) {
    super()
    this.#options = options
    this.#services = services
    this.#shape = new WindowShape(firstBounds(options, services.displays))
    this.page = new AppPage(this, options, services)
    this.page.on('signal', (signal) => this.#handleSignal(signal))
    this.page.on('close-requested', () => this.close())
    // Goes through the driver's queue like any other command, and is emitted at most once.
    this.page.once('load-finished', () => this.#driver.enqueue(() => this.emit('ready-to-show')))

    // `#open` first awaits the browser, so a failure arrives only after `#driver` is set, which
    // `destroy` needs.
    const opening = this.#open().catch((error) => this.#failToOpen(error))
    this.#driver = new WindowDriver(opening, { ...services, options, shape: this.#shape })
    this.#driver.on('reading', (reading) => this.#take(reading))
    this.#driver.on('brought-back', () => this.show())
    // Enqueued ahead of the first show or hide. Only a window with a system window waits for its
    // page.
    this.#driver.enqueue(({ system }) => {
      this.#offerFrameBehaviour()
      return system && settlesWithin(this.page.settled, FIRST_LOAD_TIMEOUT_MS)
    })
    if (options.hidden) this.hide()
    else this.show()
  }

  show(): void {
    const { parent } = this.#options
    // A hidden parent is not passed on, nor is one that is not an `AppWindow`, as it has no driver
    // to give.
    this.#driver.show(parent instanceof AppWindow && parent.isVisible() ? parent.#driver : null)
    this.#setVisible(true)
    if (this.#options.overlay) return
    this.#takeHeadlessFocus()
    this.#confirmFocus()
  }

  hide(): void {
    this.#driver.hide()
    this.#services.onFocusChange(this, false)
    this.#setVisible(false)
  }

  focus(): void {
    this.#driver.focus()
    this.#takeHeadlessFocus()
  }

  minimize(): void {
    this.#driver.enter('minimized')
  }

  restore(): void {
    this.#driver.leave('minimized')
  }

  maximize(): void {
    this.#driver.enter('maximized')
  }

  unmaximize(): void {
    this.#driver.leave('maximized')
  }

  setFullScreen(on: boolean): void {
    if (on) this.#driver.enter('fullscreen')
    else this.#driver.leave('fullscreen')
  }

  setAlwaysOnTop(on: boolean): void {
    this.#driver.setOnTop(on)
  }

  setOpacity(opacity: number): void {
    this.#driver.enqueue(({ system }) => system?.setOpacity(opacity))
  }

  setBounds(bounds: Rectangle): void {
    if (this.#isDestroyed) return
    this.#driver.setBounds(bounds)
    // The cache changes at once, so `getBounds` already returns the new place, and listeners hear
    // of it before the driver reports back.
    this.#take({ bounds, state: 'normal' })
  }

  openDevTools(): void {
    this.#driver.enqueue((native) => native.openDevTools())
  }

  close(): void {
    // Listeners of `close` can refuse. `destroy` asks nobody.
    if (!this.#isDestroyed && isAllowed((event) => this.emit('close', event))) this.destroy()
  }

  destroy(): void {
    if (this.#isDestroyed) return
    // Set before anything else, so that a `detached` session or a listener that calls `destroy`
    // again ends at the check above.
    this.#isDestroyed = true
    this.#isVisible = false
    this.#driver.stop()
    this.page.emit('destroyed')
    this.emit('closed')
  }

  isDestroyed(): boolean {
    return this.#isDestroyed
  }

  isVisible(): boolean {
    return this.#isVisible
  }

  isMinimized(): boolean {
    return this.#isVisible && this.#shape.isMinimized
  }

  isMaximized(): boolean {
    return this.#shape.isMaximized
  }

  isFullScreen(): boolean {
    return this.#shape.isFullScreen
  }

  getBounds(): Rectangle {
    return this.#shape.bounds
  }

  getNormalBounds(): Rectangle {
    return this.#shape.normalBounds
  }

  async #open(): Promise<NativeWindow | null> {
    const browser = await this.#services.browser
    // The window may have been destroyed while the browser was starting. Then none is opened.
    if (this.#isDestroyed) return null
    return browser.open(this.id, this.#options.content, (session, frameId) => {
      // However the session ends, the application sees a closed window.
      session.once('detached', () => this.destroy())
      return this.page.attach(session, frameId)
    })
  }

  #failToOpen(error: unknown): null {
    if (!this.#isDestroyed) {
      console.error('[Shell] a window could not be opened:', error)
      this.page.emit('load-failed', errorMessage(error))
      this.destroy()
    }
    return null
  }

  /** Without a screen every page believes that it has the focus. */
  #takeHeadlessFocus(): void {
    if (this.#services.isHeadless) this.#services.onFocusChange(this, true)
  }

  #handlePageFocus(hasFocus: boolean): void {
    this.#pageHasFocus = hasFocus
    if (hasFocus) this.#confirmFocus()
    else this.#services.onFocusChange(this, false)
  }

  /** A page can report the focus before its window is mapped, when keys do not reach it yet. */
  #confirmFocus(): void {
    // Read afresh at each use, since the page can lose the focus or the window be hidden during
    // the wait.
    const expectsFocus = () => this.#pageHasFocus && this.#isVisible
    this.#driver.enqueue(({ system }) => {
      // Not awaited: later commands must not wait for a focus that may never come.
      void becomesTrueWithin(INPUT_FOCUS_TIMEOUT_MS, async () => {
        // Asking the system takes time, so the expectation is checked before and again after it.
        // The polling ends when the input focus is confirmed or no longer expected.
        const hasInputFocus = expectsFocus() && (!system || (await system.hasInputFocus()))
        if (hasInputFocus && expectsFocus()) this.#services.onFocusChange(this, true)
        return hasInputFocus || !expectsFocus()
      })
    })
  }

  #setVisible(isVisible: boolean): void {
    // Emits only real changes: a second `show` in a row is silent, and so is any after
    // destruction.
    if (this.#isDestroyed || this.#isVisible === isVisible) return
    this.#isVisible = isVisible
    this.emit(isVisible ? 'show' : 'hide')
  }

  #take(reading: FrameReading): void {
    for (const change of this.#shape.update(reading)) {
      // Maximising and the like decide what the page may offer, so it is told before listeners
      // are. Moving and resizing do not matter to it.
      if (change !== 'move' && change !== 'resize') this.#offerFrameBehaviour()
      this.emit(change)
    }
  }

  #offerFrameBehaviour(): void {
    const { frameless = false, resizable = true } = this.#options
    const { isMaximized, isFullScreen } = this.#shape
    const canMove = frameless && !isFullScreen
    // A frameless, resizable window with `x11` gets both. Maximised, it can still be moved but not
    // resized; in full screen it can do neither.
    this.page.setFrameBehaviour({ canMove, canResize: canMove && resizable && !isMaximized && !!this.#driver.x11 })
  }

  #handleSignal(signal: PageSignal): void {
    switch (signal.kind) {
      case 'screen-capture':
        void this.page.answerScreenCapture(signal, this.#driver.x11)
        break
      case 'focus':
        // Headless pages all claim the focus, and overlays never take it, so both reports are
        // ignored.
        if (!this.#services.isHeadless && !this.#options.overlay) this.#handlePageFocus(signal.hasFocus)
        break
      case 'pointer-over':
        this.emit('pointer-over', signal.isOver)
        break
      case 'app-command':
        this.emit('app-command', signal.command)
        break
      case 'html-full-screen':
        this.emit(signal.isOn ? 'enter-html-full-screen' : 'leave-html-full-screen')
        break
      case 'toggle-maximized':
        // A window that is not resizable can still leave the maximised state, but not enter it.
        // Leaving `resizable` out counts as true.
        if (this.isMaximized()) this.unmaximize()
        else if (this.#options.resizable !== false) this.maximize()
        break
      case 'drag-start':
        this.#startDrag(signal.pointer, signal.edge)
        break
      case 'drag':
        // Computed from the start each time: a drag begun at pointer x 500 with the window at 100
        // puts it at 130 once the pointer is at 530.
        if (this.#drag) this.setBounds(draggedBounds(this.#drag, signal.pointer, this.#options.minSize))
        break
    }
  }

  #startDrag(pointer: Point, edge: Edge | undefined): void {
    if (!this.#options.frameless) return
    const { bounds, normalBounds, isMaximized } = this.#shape
    // Nothing moves before the first `drag`, so a mere press leaves a maximised window as it is.
    // Held at 480 of a width of 1920, a quarter along, a window with a normal width of 800 will
    // start from x 280.
    this.#drag = { bounds: isMaximized ? pulledLoose(bounds, normalBounds, pointer) : bounds, pointer, edge }
  }
}
