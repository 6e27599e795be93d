import { errorMessage } from '@shared/errors'
import type { Bitmap, ShellTray } from '../../api'
import type { Address, Bus } from '../bus'
import { StatusItem } from './status-item'

const WATCHER: Address = {
  service: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
}

/** The panel's place for tray icons. It may start after us, and it forgets its icons when it restarts. */
export class TrayArea {
  isSupported = false
  readonly ready: Promise<void>
  #item: StatusItem | null = null

  constructor(
    private readonly appName: string,
    private readonly bus: Promise<Bus | null>,
  ) {
    this.ready = this.#followPanel().catch(warn)
  }

  /** An application has one icon: a second replaces the first. */
  create(image: Bitmap): ShellTray {
    this.#item?.destroy()
    this.#item = new StatusItem(this.appName, image, this.bus)
    this.ready.then(() => this.#announceItem()).catch(warn)
    return this.#item
  }

  async #followPanel(): Promise<void> {
    const bus = await this.bus
    if (!bus) return
    let firstLook = Promise.resolve()
    const lookForHost = () => {
      firstLook = this.#lookForHost(bus).catch(warn)
    }
    await Promise.all([
      bus.onSignal(WATCHER, 'StatusNotifierHostRegistered', lookForHost),
      bus.onSignal(WATCHER, 'StatusNotifierHostUnregistered', lookForHost),
      bus.watchService(WATCHER.service, (isRunning) => {
        this.isSupported = false
        if (isRunning) lookForHost()
      }),
    ])
    await firstLook
  }

  async #lookForHost(bus: Bus): Promise<void> {
    this.isSupported = await bus.getProperty<boolean>(WATCHER, 'IsStatusNotifierHostRegistered')
    await this.#announceItem()
  }

  async #announceItem(): Promise<void> {
    const [bus, service] = await Promise.all([this.bus, this.#item?.getService()])
    if (bus && service && this.isSupported) await bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', service)
  }
}

function warn(error: unknown): void {
  console.warn('[Desktop] the tray icon could not be shown:', errorMessage(error))
}
