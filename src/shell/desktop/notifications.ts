/*
 * Shows notifications through the server on the session bus and brings clicks back to their
 * handlers. The constructor subscribes to the server's signals at once, and `show` waits for that
 * before it sends anything. A handler is kept under the id that the server returns, until the
 * notification closes or the server's availability changes. Without a bus or a server, `show`
 * returns quietly.
 */
import { errorMessage } from '@shared/errors'
import { escapeHtml } from '@shared/text/escape-html'
import type { NotificationOptions } from '../api'
import type { Address, Bus } from './bus'

const SERVER: Address = {
  service: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
}
/** The action that servers run for a click on the notification itself. */
const CLICK_ACTION = 'default'
const NEW_NOTIFICATION = 0
const SERVER_DECIDES_EXPIRY = -1

export class Notifications {
  isSupported = false
  readonly ready: Promise<void>
  readonly #clickHandlers = new Map<number, () => void>()

  constructor(
    private readonly appName: string,
    private readonly bus: Promise<Bus | null>,
  ) {
    // `ready` resolves even after a failure, so that one broken feature doesn't make the start of
    // the whole desktop fail.
    this.ready = this.#followServer().catch((error) => {
      console.warn('[Desktop] no notifications:', errorMessage(error))
    })
  }

  async show({ title, body, iconPath = '', silent, onClick }: NotificationOptions): Promise<void> {
    const [bus] = await Promise.all([this.bus, this.ready])
    if (!bus || !this.isSupported) return
    const [capabilities] = await bus.call<[string[]]>(SERVER, 'GetCapabilities')
    // A server that reads markup would take `a < b` for the start of a tag, while one that doesn't
    // would show `&lt;` as it stands.
    const text = capabilities.includes('body-markup') ? escapeHtml(body) : body
    // Actions are a flat list of pairs, an identifier and then its label.
    const actions = onClick ? [CLICK_ACTION, this.appName] : []
    const hints = silent
      ? { 'suppress-sound': bus.variant('b', true) }
      : { 'sound-name': bus.variant('s', 'message-new-instant') }
    // The order has to match the signature passed to `Notify`, one value for each type.
    const fields = [this.appName, NEW_NOTIFICATION, iconPath, title, text, actions, hints, SERVER_DECIDES_EXPIRY]
    const [id] = await bus.call<[number]>(SERVER, 'Notify', 'susssasa{sv}i', ...fields)
    // The id is known only from the reply, so the handler can't be stored any earlier.
    if (onClick) this.#clickHandlers.set(id, onClick)
  }

  async #followServer(): Promise<void> {
    const bus = await this.bus
    if (!bus) return
    await Promise.all([
      bus.onSignal(SERVER, 'ActionInvoked', (id: number) => this.#clickHandlers.get(id)?.()),
      bus.onSignal(SERVER, 'NotificationClosed', (id: number) => this.#clickHandlers.delete(id)),
      bus.watchAvailability(SERVER.service, (isAvailable) => {
        this.isSupported = isAvailable
        // A new server counts its ids from the start again.
        this.#clickHandlers.clear()
      }),
    ])
  }
}
