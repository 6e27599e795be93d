import { settlesWithin } from '@node/waiting'
import { deferred } from '@shared/deferred'
import { SECOND } from '@shared/time/durations'
import type { ShellApp, ShellDesktop, ShellFeature, ShellWindows } from '../api'
import { connectX11 } from '../x11/connection'
import { connectBus } from './bus'
import { GlobalShortcuts } from './keys/global-shortcuts'
import { MenuKeys } from './keys/menu-keys'
import { Notifications } from './notifications'
import { createOutside } from './outside'
import { PowerMonitor } from './power'
import { createRegistration } from './registration'
import { Secrets } from './secrets/secrets'
import { createSleepBlockers } from './sleep-blockers'
import { TrayArea } from './tray/tray-area'

export interface DesktopHost {
  app: Pick<ShellApp, 'name' | 'platform' | 'command' | 'getFolder'>
  windows: ShellWindows
  /** The browser that shows our pages. It opens links when the system has no opener. */
  getBrowserPath(): string | null
  environment?: NodeJS.ProcessEnv
}

export interface Desktop extends ShellDesktop {
  /** Finds the desktop's services. Meant to run beside the browser's start; it never rejects and never takes long. */
  start(options: { headless?: boolean }): Promise<void>
  /** False for the features that belong to windows. */
  supports(feature: ShellFeature): boolean
  dispose(): void
}

/** A service that is slower than this is still found, only after the start. */
const START_LIMIT_MS = SECOND

/** Everything may be called at once; what needs a service waits for `start` to find it. */
export function createDesktop({ app, windows, getBrowserPath, environment = process.env }: DesktopHost): Desktop {
  const hasDesktop = deferred<boolean>()
  const connect = <Connection>(open: () => Promise<Connection | null>) =>
    hasDesktop.promise.then((isThere) => (isThere ? open() : null))
  const sessionBus = connect(() => connectBus('session', environment))
  const systemBus = connect(() => connectBus('system', environment))
  // Under Wayland an X server sees only the keys of its own windows.
  const x11 = connect(() => connectX11(environment.WAYLAND_DISPLAY ? undefined : environment.DISPLAY))

  const tray = new TrayArea(app.name, sessionBus)
  const notifications = new Notifications(app.name, sessionBus)
  const secrets = new Secrets(app.name, sessionBus)
  const shortcuts = new GlobalShortcuts(x11)
  const power = new PowerMonitor(systemBus)
  const features: Partial<Record<ShellFeature, { isSupported: boolean; ready: Promise<void> }>> = {
    tray,
    notifications,
    secrets,
    'global-shortcuts': shortcuts,
  }

  return {
    tray,
    notifications,
    secrets,
    shortcuts,
    power,
    sleep: createSleepBlockers(app, sessionBus),
    menu: new MenuKeys(app.platform, windows),
    // The Dock icon of macOS belongs to the browser, which takes no badge from us.
    dock: { setBadge() {} },
    outside: createOutside({ platform: app.platform, environment, sessionBus, getBrowserPath }),
    registration: createRegistration(app, environment),

    async start({ headless }) {
      hasDesktop.resolve(!headless && app.platform === 'linux')
      await settlesWithin(START_LIMIT_MS, Promise.all(Object.values(features).map(({ ready }) => ready)))
    },

    supports: (feature) => features[feature]?.isSupported ?? false,

    dispose() {
      for (const pending of [sessionBus, systemBus, x11]) void pending.then((connection) => connection?.close())
    },
  }
}
