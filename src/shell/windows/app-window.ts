import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { Point, Rectangle } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'
import type { ShellDisplays, ShellWindow, WindowEvents, WindowOptions } from '../api'
import { isAllowed } from '../cancellable'
import type { Screens } from '../displays/screens'
import type { Edge, PageSignal } from '../page/protocol'
import { AppPage, type PageServices } from '../pages/app-page'
import { settlesWithin } from '../waiting'
import { type Drag, draggedBounds, pulledLoose } from './drag'
import { firstBounds } from './first-bounds'
import type { NativeWindow, WindowBrowser } from './window-browser'
import { WindowShape } from './window-shape'

/** A page that takes longer is shown while it loads. */
const FIRST_LOAD_PATIENCE_MS = 2 * SECOND
/** The browser hears of a change when we do, and needs a moment to take it in. */
const READ_DELAY_MS = 40
/** Where no window manager tells us of changes. */
const POLL_INTERVAL_MS = 500

export interface WindowServices extends PageServices {
  browser: Promise<WindowBrowser>
  displays: ShellDisplays
  screens: Screens
  isHeadless: boolean
  onFocusChange(window: AppWindow, hasFocus: boolean): void
}

export class AppWindow extends Emitter<WindowEvents> implements ShellWindow {
  readonly page: AppPage
  readonly #options: WindowOptions
  readonly #services: WindowServices
  readonly #shape: WindowShape
  #native: NativeWindow | null = null
  #commands: Promise<void>
  #waitingCommands = 0
  #isDestroyed = false
  #isVisible: boolean
  #isOnTop: boolean
  /** Whether the system has the window just now. What the browser says of a hidden one is not to be trusted. */
  #isOnScreen = false
  #unplacedBounds: Rectangle | null = null
  #stateAtShow: 'maximized' | 'fullscreen' | null = null
  #drag: Drag | null = null
  #readTimer: NodeJS.Timeout | undefined

  constructor(
    readonly id: number,
    options: WindowOptions,
    services: WindowServices,
  ) {
    super()
    this.#options = options
    this.#services = services
    this.#shape = new WindowShape(firstBounds(options, services.displays))
    this.#isVisible = !options.hidden
    this.#isOnTop = options.alwaysOnTop ?? false
    this.page = new AppPage(this, options, services)
    this.page.on('signal', (signal) => this.#hear(signal))
    this.page.on('close-requested', () => this.close())
    this.page.once('load-finished', () => this.#enqueue(async () => this.emit('ready-to-show')))
    this.#commands = this.#open().catch((error) => this.#failToOpen(error))
    this.#enqueue((native) => (options.hidden ? this.#conceal(native) : this.#reveal(native)))
  }

  show(): void {
    if (this.#isDestroyed) return
    this.#enqueue((native) => this.#reveal(native))
    this.#setVisible(true)
  }

  hide(): void {
    if (this.#isDestroyed) return
    this.#enqueue((native) => this.#conceal(native))
    this.#setVisible(false)
  }

  focus(): void {
    this.#enqueue(async (native) => {
      if (this.#isOnScreen) this.#activate(native)
    })
  }

  minimize(): void {
    this.#enqueue(async ({ frame }) => {
      if (this.#isOnScreen) await frame.enter('minimized')
    })
  }

  restore(): void {
    this.#leave('minimized')
  }

  maximize(): void {
    this.#enter('maximized')
  }

  unmaximize(): void {
    this.#leave('maximized')
  }

  setFullScreen(on: boolean): void {
    if (on) this.#enter('fullscreen')
    else this.#leave('fullscreen')
  }

  setAlwaysOnTop(on: boolean): void {
    this.#isOnTop = on
    this.#enqueue(async ({ x11 }) => x11?.setOnTop(on))
  }

  /** Of several in a row, as a drag gives them, only the last is carried out. */
  setBounds(bounds: Rectangle): void {
    if (this.#isDestroyed) return
    this.#unplacedBounds = bounds
    this.#enqueue(async (native) => {
      if (this.#unplacedBounds !== bounds) return
      if (this.#isOnScreen && !this.#shape.isNormal) await native.frame.leave('minimized', 'fullscreen', 'maximized')
      await this.#place(native, bounds)
    })
    if (this.#shape.isNormal || !this.#isOnScreen) this.#take({ bounds, state: 'normal' })
  }

  close(): void {
    if (!this.#isDestroyed && isAllowed((event) => this.emit('close', event))) this.destroy()
  }

  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    this.#isVisible = false
    clearTimeout(this.#readTimer)
    this.#closeNative()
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

  async #open(): Promise<void> {
    const browser = await this.#services.browser
    if (this.#isDestroyed) return
    const native = await browser.open(this.id, this.#options.content, (session, frameId) => {
      this.page.attach(session, frameId)
      session.once('detached', () => this.destroy())
    })
    this.#native = native
    if (this.#isDestroyed) return this.#closeNative()
    native.x11?.on('changed', () => this.#readSoon(READ_DELAY_MS))
    this.#offerFrameBehaviour()
    await this.#place(native, this.#shape.normalBounds)
    if (native.x11) await settlesWithin(FIRST_LOAD_PATIENCE_MS, this.page.settled)
  }

  #failToOpen(error: unknown): void {
    if (this.#isDestroyed) return
    console.error('[Shell] a window could not be opened:', error)
    this.page.emit('load-failed', errorMessage(error))
    this.destroy()
  }

  #closeNative(): void {
    this.#native?.close()
    this.#native?.x11?.dispose()
  }

  #enqueue(command: (native: NativeWindow) => Promise<void>): void {
    this.#waitingCommands++
    this.#commands = this.#commands
      .then(async () => {
        if (!this.#native || this.#isDestroyed) return
        await command(this.#native).finally(() => this.#waitingCommands--)
        await this.#read(this.#native)
      })
      .catch((error) => {
        if (!this.#isDestroyed) console.warn('[Shell] a window did not follow a command:', errorMessage(error))
      })
  }

  #enter(state: 'maximized' | 'fullscreen'): void {
    this.#enqueue(async ({ frame }) => {
      if (this.#isOnScreen) await frame.enter(state)
      else this.#stateAtShow = state
    })
  }

  #leave(state: 'minimized' | 'maximized' | 'fullscreen'): void {
    this.#enqueue(async ({ frame }) => {
      if (this.#isOnScreen) await frame.leave(state)
      else if (this.#stateAtShow === state) this.#stateAtShow = null
    })
  }

  async #place({ frame, x11 }: NativeWindow, bounds: Rectangle): Promise<void> {
    const { minSize, resizable = true } = this.#options
    const { screens } = this.#services
    const fixed = resizable ? undefined : screens.toPixels(bounds)
    await x11?.limitSize(fixed ?? (minSize && screens.toPixels(minSize)), fixed)
    if (!this.#isOnScreen) this.#stateAtShow = null
    if (this.#isOnScreen || !this.#shape.isMinimized) await frame.setBounds(bounds)
  }

  async #reveal(native: NativeWindow): Promise<void> {
    const { frame, x11 } = native
    if (!this.#isOnScreen && x11) {
      const { frameless = false, skipTaskbar = false, parent } = this.#options
      await x11.show({
        position: this.#services.screens.toPixels(this.#shape.normalBounds),
        isFrameless: frameless,
        isOnTop: this.#isOnTop,
        skipsTaskbar: skipTaskbar,
        isMaximized: this.#stateAtShow === 'maximized',
        isFullScreen: this.#stateAtShow === 'fullscreen',
        parent: parent instanceof AppWindow && parent.isVisible() ? (parent.#native?.x11 ?? null) : null,
      })
    }
    await frame.leave('minimized')
    if (!this.#isOnScreen) {
      this.#isOnScreen = true
      if (this.#stateAtShow) await frame.enter(this.#stateAtShow)
      else await this.#returnToNormalBounds(native)
    }
    this.#activate(native)
  }

  async #returnToNormalBounds(native: NativeWindow): Promise<void> {
    await native.frame.leave('fullscreen', 'maximized')
    await this.#place(native, this.#shape.normalBounds)
  }

  async #conceal({ frame, x11 }: NativeWindow): Promise<void> {
    const { isMaximized, isFullScreen } = this.#shape
    if (this.#isOnScreen) this.#stateAtShow = isFullScreen ? 'fullscreen' : isMaximized ? 'maximized' : null
    this.#isOnScreen = false
    this.#services.onFocusChange(this, false)
    if (x11) await x11.hide()
    else if (!this.#services.isHeadless) await frame.enter('minimized')
  }

  #activate({ x11, session }: NativeWindow): void {
    if (x11) x11.activate()
    else if (this.#services.isHeadless) this.#services.onFocusChange(this, true)
    else session.post('Page.bringToFront')
  }

  #setVisible(isVisible: boolean): void {
    if (this.#isVisible === isVisible) return
    this.#isVisible = isVisible
    this.emit(isVisible ? 'show' : 'hide')
  }

  #readSoon(delayMs: number): void {
    clearTimeout(this.#readTimer)
    this.#readTimer = setTimeout(() => this.#enqueue(async () => {}), delayMs).unref()
  }

  async #read({ frame, x11 }: NativeWindow): Promise<void> {
    const isOnlyMinimised = !x11 && !this.#services.isHeadless
    if (isOnlyMinimised) this.#readSoon(POLL_INTERVAL_MS)
    const reading = await frame.read()
    if (this.#waitingCommands > 0 || this.#isDestroyed) return
    if (!this.#isOnScreen && isOnlyMinimised && this.#shape.isMinimized && reading.state !== 'minimized') this.show()
    if (this.#isOnScreen || (isOnlyMinimised && reading.state === 'minimized')) this.#take(reading)
  }

  #take(reading: Parameters<WindowShape['update']>[0]): void {
    for (const change of this.#shape.update(reading)) {
      if (change !== 'move' && change !== 'resize') this.#offerFrameBehaviour()
      this.emit(change)
    }
  }

  #offerFrameBehaviour(): void {
    const { frameless = false, resizable = true } = this.#options
    const { isMaximized, isFullScreen } = this.#shape
    const canMove = frameless && !isFullScreen
    this.page.setFrameBehaviour({ canMove, canResize: canMove && resizable && !isMaximized && !!this.#native?.x11 })
  }

  #hear(signal: PageSignal): void {
    switch (signal.kind) {
      case 'focus':
        if (!this.#services.isHeadless) this.#services.onFocusChange(this, signal.hasFocus)
        break
      case 'app-command':
        this.emit('app-command', signal.command)
        break
      case 'html-full-screen':
        this.emit(signal.isOn ? 'enter-html-full-screen' : 'leave-html-full-screen')
        break
      case 'toggle-maximized':
        if (this.isMaximized()) this.unmaximize()
        else if (this.#options.resizable !== false) this.maximize()
        break
      case 'drag-start':
        this.#startDrag(signal.pointer, signal.edge)
        break
      case 'drag':
        if (this.#drag) this.setBounds(draggedBounds(this.#drag, signal.pointer, this.#options.minSize))
        break
    }
  }

  #startDrag(pointer: Point, edge: Edge | undefined): void {
    if (!this.#options.frameless) return
    const { bounds, normalBounds, isMaximized } = this.#shape
    this.#drag = { bounds: isMaximized ? pulledLoose(bounds, normalBounds, pointer) : bounds, pointer, edge }
  }
}
