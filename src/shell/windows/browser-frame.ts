import type { DevToolsSession } from '@node/browser/devtools'
import type { WindowBounds, WindowState } from '@node/browser/protocol'
import { becomesTrueWithin } from '@node/waiting'
import type { Rectangle, Size } from '@shared/geometry'
import { SECOND } from '@shared/time/durations'

const STATE_CHANGE_TIMEOUT_MS = 2 * SECOND

export interface FrameReading {
  bounds: Rectangle
  state: WindowState
}

/** Place and state of a window, as far as the browser itself can tell and change them. */
export class BrowserFrame {
  #toolbars: Size = { width: 0, height: 0 }

  constructor(
    private readonly browser: DevToolsSession,
    private readonly windowId: number,
  ) {}

  /** A headless window keeps room for toolbars that nobody sees. From now on bounds are those of the page. */
  async leaveOutToolbars(): Promise<void> {
    const contents = { width: 800, height: 600 }
    await this.browser.send('Browser.setContentsSize', { windowId: this.windowId, ...contents })
    const { bounds } = await this.read()
    this.#toolbars = { width: bounds.width - contents.width, height: bounds.height - contents.height }
  }

  async read(): Promise<FrameReading> {
    const { windowId } = this
    const { bounds } = await this.browser.send<{ bounds: WindowBounds }>('Browser.getWindowBounds', { windowId })
    const size = { width: bounds.width - this.#toolbars.width, height: bounds.height - this.#toolbars.height }
    return { bounds: { x: bounds.left, y: bounds.top, ...size }, state: bounds.windowState }
  }

  async setBounds({ x, y, width, height }: Rectangle): Promise<void> {
    await this.#set({
      left: Math.round(x),
      top: Math.round(y),
      width: Math.round(width) + this.#toolbars.width,
      height: Math.round(height) + this.#toolbars.height,
    })
  }

  async enter(wanted: Exclude<WindowState, 'normal'>): Promise<void> {
    if (wanted !== 'minimized') await this.leave('minimized')
    if (wanted !== 'fullscreen') await this.leave('fullscreen')
    if ((await this.read()).state === wanted) return
    await this.#set({ windowState: wanted })
    await becomesTrueWithin(STATE_CHANGE_TIMEOUT_MS, async () => (await this.read()).state === wanted)
  }

  /** Goes back one step for each: a maximised window that was minimised is maximised again. */
  async leave(...states: Exclude<WindowState, 'normal'>[]): Promise<void> {
    for (const state of states) {
      if ((await this.read()).state !== state) continue
      await this.#set({ windowState: 'normal' })
      await becomesTrueWithin(STATE_CHANGE_TIMEOUT_MS, async () => (await this.read()).state !== state)
    }
  }

  #set(bounds: Partial<WindowBounds>): Promise<void> {
    return this.browser.send('Browser.setWindowBounds', { windowId: this.windowId, bounds })
  }
}
