/*
 * Builds the services of a Linux desktop around three connections: the session bus, the system bus
 * and the X server. All three hang on one deferred answer, so the services can be created at once
 * with promises that are still open. `start` gives that answer, upon which the connections open or
 * turn into null, and then waits until the features are ready. `supports` reads their state at the
 * moment of the call.
 */
import { deferred } from '@shared/deferred'
import type { ShellFeature } from '../api'
import { connectX11 } from '../x11/connection'
import type { SystemServices } from '.'
import { connectBus } from './bus'
import { GlobalShortcuts } from './keys/global-shortcuts'
import { Notifications } from './notifications'
import { PowerMonitor } from './power'
import { Keyring } from './secrets/keyring'
import { Secrets } from './secrets/secrets'
import { createSleepBlockers, inhibitSleep } from './sleep-blockers'
import { TrayArea } from './tray/tray-area'

/** The programs of a Linux desktop answer on its two buses. What needs one waits for `start` to look for it. */
export function createLinuxServices(appName: string, environment: NodeJS.ProcessEnv): SystemServices {
  const hasDesktop = deferred<boolean>()
  // `open` runs only when the answer is yes. A headless start thus opens no connection, and
  // whoever waits for one gets null.
  const connect = <Connection>(open: () => Promise<Connection | null>) =>
    hasDesktop.promise.then((isThere) => (isThere ? open() : null))
  const sessionBus = connect(() => connectBus('session', environment))
  const systemBus = connect(() => connectBus('system', environment))
  // Under Wayland an X server sees only the keys of its own windows.
  const x11 = connect(() => connectX11(environment.WAYLAND_DISPLAY ? undefined : environment.DISPLAY))

  const tray = new TrayArea(appName, sessionBus)
  const notifications = new Notifications(appName, sessionBus)
  const keyring = new Keyring(appName, sessionBus)
  const shortcuts = new GlobalShortcuts(x11)
  // Clicks depend on the same server as the notifications themselves, so two names share one
  // object here.
  const features: Partial<Record<ShellFeature, { isSupported: boolean; ready: Promise<void> }>> = {
    tray,
    notifications,
    'notification-clicks': notifications,
    secrets: keyring,
    'global-shortcuts': shortcuts,
  }
  return {
    tray,
    notifications,
    secrets: new Secrets(() => keyring.readKeys()),
    shortcuts,
    power: new PowerMonitor(systemBus),
    sleep: createSleepBlockers(async (kind, reason) => {
      // The bus may still be pending when sleep is first blocked. Without a bus the result is null
      // and nothing is inhibited.
      const bus = await sessionBus
      return bus && inhibitSleep(bus, kind, appName, reason)
    }),
    sessionBus,
    start({ headless = false }) {
      // This must come before the wait: shortcuts and notifications become ready only after their
      // connection has settled, which needs this answer.
      hasDesktop.resolve(!headless)
      return Promise.all(Object.values(features).map(({ ready }) => ready))
    },
    supports: (feature) => features[feature]?.isSupported ?? false,
    dispose() {
      // A connection that is still opening is closed as soon as it is there, and one that came out
      // as null is skipped.
      for (const pending of [sessionBus, systemBus, x11]) void pending.then((connection) => connection?.close())
    },
  }
}
