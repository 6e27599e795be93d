import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import { settlesWithin } from '@shared/time/time-limit'
import type { ShellApp, ShellDesktop, ShellFeature, ShellWindows } from '../api'
import type { Bus } from './bus'
import { MenuKeys } from './keys/menu-keys'
import { createLinuxServices } from './linux'
import { createMacServices } from './macos'
import { createOutside } from './outside'
import { createRegistration } from './registration'
import { createWindowsServices } from './windows'
import type { DesktopThread } from './windows/thread'

interface DesktopHost {
  app: Pick<ShellApp, 'name' | 'platform' | 'command' | 'getFolder'>
  windows: ShellWindows
  /** The browser that shows our pages. It opens links when the system has no opener. */
  getBrowserPath(): string | null
  /** Given on Windows. */
  windowsThread?: DesktopThread | null
  /** The person logs out or shuts down, and we are not told by a signal. */
  onSessionEnding?(): void
  environment: NodeJS.ProcessEnv
}

/** What each system offers in a way of its own. Everything may be called at once. */
export interface SystemServices
  extends Pick<ShellDesktop, 'tray' | 'notifications' | 'secrets' | 'shortcuts' | 'power' | 'sleep' | 'otherPrograms'> {
  /** Finds the services, unless the run is headless. Never rejects. */
  start(options: { headless?: boolean }): Promise<unknown>
  supports(feature: ShellFeature): boolean
  dispose: Unsubscribe
  /** Only Linux has one. */
  sessionBus?: Promise<Bus | null>
}

interface Desktop extends ShellDesktop {
  /** Finds the desktop's services. Meant to run beside the browser's start; it never rejects and never takes long. */
  start(options: { headless?: boolean }): Promise<void>
  /** False for the features that belong to windows. */
  supports(feature: ShellFeature): boolean
  dispose(): void
}

/** A service that is slower than this is still found, only after the start. */
const START_LIMIT_MS = SECOND

export function createDesktop(host: DesktopHost): Desktop {
  const { app, windows, getBrowserPath, windowsThread, environment } = host
  const { start, sessionBus = Promise.resolve(null), ...services } = createSystemServices(host)
  return {
    ...services,
    menu: new MenuKeys(app.platform, windows),
    // The Dock icon of macOS belongs to the browser, which takes no badge from us.
    dock: { setBadge() {} },
    outside: createOutside({ platform: app.platform, environment, sessionBus, getBrowserPath }),
    registration: createRegistration(app, environment, (entry) => windowsThread?.call('writeStartMenuEntry', entry)),
    async start(options) {
      const starting = start(options)
      if (await settlesWithin(starting, START_LIMIT_MS)) await starting
    },
  }
}

function createSystemServices({ app, windowsThread, onSessionEnding, environment }: DesktopHost): SystemServices {
  if (app.platform === 'darwin') return createMacServices(app, onSessionEnding)
  return windowsThread
    ? createWindowsServices(windowsThread, onSessionEnding)
    : createLinuxServices(app.name, environment)
}
