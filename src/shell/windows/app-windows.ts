/*
 * Creates the application's windows, numbers them from 1, and tracks which are open and which one
 * has the focus.
 */
import { Emitter } from '@shared/events'
import type { ShellWindow, ShellWindows, WindowOptions } from '../api'
import { AppWindow, type WindowServices } from './app-window'

export class AppWindows extends Emitter<{ created: [window: ShellWindow] }> implements ShellWindows {
  readonly #open = new Set<AppWindow>()
  #focused: AppWindow | null = null
  #lastId = 0

  constructor(private readonly getServices: () => Omit<WindowServices, 'onFocusChange'>) {
    super()
  }

  create(options: WindowOptions): ShellWindow {
    const window = new AppWindow(++this.#lastId, options, {
      ...this.getServices(),
      // Headless windows call this from within their constructor, when `window` is not yet
      // assigned, hence the argument. If B gains the focus before A reports its loss, B keeps it.
      onFocusChange: (changed, hasFocus) => {
        if (hasFocus || this.#focused === changed) this.#focused = hasFocus ? changed : null
      },
    })
    this.#open.add(window)
    window.once('closed', () => this.#open.delete(window))
    this.emit('created', window)
    return window
  }

  all(): ShellWindow[] {
    return [...this.#open].filter((window) => !window.isDestroyed())
  }

  focused(): ShellWindow | null {
    // Destroying a window reports no loss of focus, but does make it invisible.
    return this.#focused?.isVisible() ? this.#focused : null
  }
}
