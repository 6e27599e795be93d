/*
 * Turns D-Bus signals of the login manager into events about sleep and the screen lock. Both
 * subscriptions start once the bus has arrived. Without a bus nothing is reported, and a failure
 * is logged, not thrown.
 */
import type { Variant } from '@jellybrick/dbus-next'
import { errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { PowerEvents } from '../api'
import { type Address, type Bus, PROPERTIES } from './bus'

const LOGIN_MANAGER: Address = {
  service: 'org.freedesktop.login1',
  path: '/org/freedesktop/login1',
  interface: 'org.freedesktop.login1.Manager',
}

/** Sleep and screen lock, as the login manager announces them on the system bus. */
export class PowerMonitor extends Emitter<PowerEvents> {
  #isLocked = false

  constructor(systemBus: Promise<Bus | null>) {
    super()
    systemBus
      .then((bus) => bus && Promise.all([this.#followSleep(bus), this.#followLock(bus)]))
      .catch((error) => console.warn('[Desktop] sleep or screen lock is not reported:', errorMessage(error)))
  }

  #followSleep(bus: Bus): Promise<void> {
    return bus.onSignal(LOGIN_MANAGER, 'PrepareForSleep', (isStarting: boolean) => {
      this.emit(isStarting ? 'suspend' : 'resume')
    })
  }

  /** Some desktops are asked to lock by a signal, others lock by themselves and leave a hint. Many do both. */
  async #followLock(bus: Bus): Promise<void> {
    // The lock signals come from the object of one session, so its path has to be asked for first.
    const [path] = await bus.call<[string]>(LOGIN_MANAGER, 'GetSession', 's', 'auto')
    const session: Address = { ...LOGIN_MANAGER, path, interface: 'org.freedesktop.login1.Session' }
    const readHint = (_interface: string, { LockedHint: hint }: { LockedHint?: Variant<boolean> }) => {
      // The signal also comes for other properties, and then the hint is missing. A hint of false
      // still passes, since the variant around it is an object.
      if (hint) this.#setLocked(hint.value)
    }
    await Promise.all([
      bus.onSignal(session, 'Lock', () => this.#setLocked(true)),
      bus.onSignal(session, 'Unlock', () => this.#setLocked(false)),
      bus.onSignal({ ...session, interface: PROPERTIES }, 'PropertiesChanged', readHint),
    ])
  }

  #setLocked(isLocked: boolean): void {
    // Lock and then a hint of true emit one event: the second finds the flag already set.
    if (isLocked === this.#isLocked) return
    this.#isLocked = isLocked
    this.emit(isLocked ? 'lock-screen' : 'unlock-screen')
  }
}
