import type { Unsubscribe } from '@shared/events'
import type { Platform } from '@shared/launch-values'
import type { MenuItem, ShellWindow, ShellWindows } from '../../api'
import { parseAccelerator } from './accelerator'

/**
 * The application menu where no menu bar is drawn: its keys work in every window with an application page.
 * Of the roles only full screen and the developer tools need us; the browser edits text itself, and zoom has keys of its own.
 */
export class MenuKeys {
  #items: MenuItem[] = []
  readonly #bindings = new Map<ShellWindow, Unsubscribe[]>()

  constructor(
    private readonly platform: Platform,
    private readonly windows: ShellWindows,
  ) {
    windows.on('created', (window) => {
      this.#bind(window)
      window.once('closed', () => this.#bindings.delete(window))
    })
  }

  set(items: MenuItem[]): void {
    this.#items = flatten(items)
    for (const window of this.windows.all()) this.#bind(window)
  }

  setEnabled(id: string, enabled: boolean): void {
    const item = this.#items.find((each) => each.id === id)
    if (item) item.enabled = enabled
  }

  #bind(window: ShellWindow): void {
    if (!window.page.hasBridge) return
    for (const unbind of this.#bindings.get(window) ?? []) unbind()
    const bindings = this.#items.flatMap((item) => {
      const { accelerator, click } = this.#resolveRole(item, window)
      if (!accelerator || !click) return []
      return window.page.interceptKeys([parseAccelerator(accelerator, this.platform)], () => {
        if (item.enabled !== false) click()
      })
    })
    this.#bindings.set(window, bindings)
  }

  #resolveRole(item: MenuItem, window: ShellWindow): MenuItem {
    const isMac = this.platform === 'darwin'
    switch (item.role) {
      case 'togglefullscreen':
        return {
          accelerator: isMac ? 'Control+Command+F' : 'F11',
          click: () => window.setFullScreen(!window.isFullScreen()),
        }
      case 'toggleDevTools':
        return { accelerator: isMac ? 'Alt+Command+I' : 'Control+Shift+I', click: () => window.openDevTools() }
      default:
        return item
    }
  }
}

function flatten(items: MenuItem[]): MenuItem[] {
  return items.flatMap((item) => [{ ...item }, ...flatten(item.submenu ?? [])])
}
