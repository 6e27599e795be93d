import { Emitter, type Unsubscribe } from '@shared/events'
import type { Bitmap, MenuItem, ShellTray } from '../../api'

export interface TrayIcon {
  image: Bitmap
  toolTip: string
}

/** What a system needs of a `MenuItem`. */
export interface MenuEntry {
  /** Above zero. */
  id: number
  /** Null for a separator. */
  label: string | null
  isEnabled: boolean
  submenu?: MenuEntry[]
}

/** The menu is sent each time it opens, so a click always belongs to the entries that the person saw. */
export abstract class MenuTray extends Emitter<{ activate: []; 'menu-will-show': [] }> implements ShellTray {
  #toolTip = ''
  #items: MenuItem[] = []
  #clicks: (() => void)[] = []
  protected stops: Unsubscribe[] = []

  constructor(private image: Bitmap) {
    super()
  }

  protected abstract showIcon(icon: TrayIcon | null): void

  setImage(image: Bitmap): void {
    this.image = image
    this.show()
  }

  setToolTip(text: string): void {
    this.#toolTip = text
    this.show()
  }

  setMenu(items: MenuItem[]): void {
    this.#items = items
  }

  destroy(): void {
    for (const stop of this.stops) stop()
    this.showIcon(null)
  }

  protected show(): void {
    this.showIcon({ image: this.image, toolTip: this.#toolTip })
  }

  /** To be called as the menu opens. */
  protected takeEntries(): MenuEntry[] {
    this.emit('menu-will-show')
    this.#clicks = []
    return this.#toEntries(this.#items)
  }

  /** 0 is none. */
  protected choose(id: number): void {
    this.#clicks[id - 1]?.()
  }

  #toEntries(items: MenuItem[]): MenuEntry[] {
    return items.map(({ type, label = '', enabled = true, submenu, click }) => ({
      id: this.#clicks.push(() => click?.()),
      label: type === 'separator' ? null : label,
      isEnabled: enabled,
      ...(submenu && { submenu: this.#toEntries(submenu) }),
    }))
  }
}
