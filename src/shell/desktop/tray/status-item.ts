/*
 * Offers a tray icon on the bus and passes clicks on as events. Serving starts in the constructor
 * as soon as the bus is there. Panels read the properties through getters that see the current
 * state, so a setter stores its value and signals the change. Before the icon is served, or
 * without a bus, the value is stored and no signal goes out.
 */
import { isDeepStrictEqual } from 'node:util'
import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { Bitmap, MenuItem, ShellTray } from '../../api'
import type { Address, Bus, ServedInterface } from '../bus'
import { MENU_PATH, TrayMenu } from './tray-menu'

/**
 * Shared by all icons of this process. Together with the process id it keeps their service names
 * apart.
 */
let itemCount = 0

/** Alpha, red, green and blue for each pixel, not premultiplied. */
type Pixmap = [width: number, height: number, bytes: Buffer]

/** One tray icon, as panels read it from the bus (StatusNotifierItem). */
export class StatusItem extends Emitter<{ activate: []; 'menu-will-show': [] }> implements ShellTray {
  readonly #address: Address = {
    service: `org.kde.StatusNotifierItem-${process.pid}-${++itemCount}`,
    path: '/StatusNotifierItem',
    interface: 'org.kde.StatusNotifierItem',
  }
  readonly #menu = new TrayMenu(() => this.emit('menu-will-show'))
  readonly #served: Promise<void>
  #live: { bus: Bus; withdraw(): void } | null = null
  #isDestroyed = false
  #image: Bitmap
  #toolTip = ''

  constructor(
    private readonly appName: string,
    image: Bitmap,
    bus: Promise<Bus | null>,
  ) {
    super()
    this.#image = image
    // A failure ends in a warning, so waiting for this promise does not throw.
    this.#served = bus.then((connected) => this.#serve(connected)).catch(warn)
  }

  /** The name under which a panel finds the icon; null without a bus, and once destroyed. */
  async getService(): Promise<string | null> {
    await this.#served
    return this.#live ? this.#address.service : null
  }

  setImage(image: Bitmap): void {
    // Compares by content, pixels included, so the same picture drawn again signals nothing. A
    // bitmap changed in place equals itself: a new picture needs a new object.
    if (isDeepStrictEqual(image, this.#image)) return
    this.#image = image
    this.#live?.bus.emit(this.#address, 'NewIcon')
  }

  setToolTip(text: string): void {
    if (text === this.#toolTip) return
    this.#toolTip = text
    this.#live?.bus.emit(this.#address, 'NewToolTip')
  }

  setMenu(items: MenuItem[]): void {
    this.#menu.set(items)
  }

  destroy(): void {
    // The bus may arrive after this call, and the flag then keeps the icon from being served.
    this.#isDestroyed = true
    this.#live?.withdraw()
    this.#live = null
  }

  async #serve(bus: Bus | null): Promise<void> {
    if (!bus || this.#isDestroyed) return
    const { service } = this.#address
    // The icon and its menu are served before the name is taken, so a panel that sees the name
    // finds both.
    const stops = [bus.serve(this.#address, this.#describe()), this.#menu.serve(bus, service)]
    const withdraw = () => {
      for (const stop of stops) stop()
      // Fails only when the connection is gone, which gives the name up as well.
      bus.releaseName(service).catch(() => {})
    }
    // Set before the wait below, so that destroying the icon meanwhile can still withdraw it.
    this.#live = { bus, withdraw }
    await bus.takeName(service)
  }

  #describe(): ServedInterface {
    // The two integers are a screen position, which is not used.
    const activate = { takes: 'ii', run: () => this.emit('activate') }
    return {
      properties: {
        Category: { signature: 's', get: () => 'ApplicationStatus' },
        Id: { signature: 's', get: () => this.appName },
        Title: { signature: 's', get: () => this.appName },
        Status: { signature: 's', get: () => 'Active' },
        IconName: { signature: 's', get: () => '' },
        IconPixmap: { signature: 'a(iiay)', get: () => [toPixmap(this.#image)] },
        ToolTip: { signature: '(sa(iiay)ss)', get: () => ['', [], this.#toolTip, ''] },
        ItemIsMenu: { signature: 'b', get: () => false },
        Menu: { signature: 'o', get: () => MENU_PATH },
      },
      methods: { Activate: activate, SecondaryActivate: activate },
    }
  }
}

function warn(error: unknown): void {
  console.warn('[Desktop] the tray icon could not be offered:', errorMessage(error))
}

function toPixmap({ width, height, pixels }: Bitmap): Pixmap {
  const bytes = Buffer.alloc(pixels.length)
  for (let at = 0; at < pixels.length; at += 4) {
    const [blue = 0, green = 0, red = 0, alpha = 0] = pixels.subarray(at, at + 4)
    // A fully transparent pixel stays all zeros, and the division below never meets a zero.
    if (alpha === 0) continue
    const colours = [red, green, blue].map((byte) => Math.min(255, Math.round((byte * 255) / alpha)))
    bytes.set([alpha, ...colours], at)
  }
  return [width, height, bytes]
}
