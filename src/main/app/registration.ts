/** Registers the link handler and the login item. A development run registers nothing. */
import { runInBackground } from '@main/background'
import { isDatabaseUnavailable } from '@main/database/connection'
import { getSetting } from '@main/database/settings'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { DEEP_LINK_SCHEME } from '@shared/deep-link'

const log = createLogger('Main')

export function registerWithSystem(): void {
  const { app, registration } = getShell()
  if (!app.isPackaged) return
  if (!app.isWindowsStore) {
    runInBackground('[Main] registering for links', () => registration.setAsHandlerOf(DEEP_LINK_SCHEME))
  }
  // Without the database the choice is unknown, which is not the same as off.
  if (!isDatabaseUnavailable()) {
    runInBackground('[Main] the login item', () => setOpenAtLogin(getSetting('launch_on_startup') === 'true'))
  }
}

export async function setOpenAtLogin(on: boolean): Promise<void> {
  const { app, registration } = getShell()
  if (app.isPackaged) await registration.setOpenAtLogin(on)
  else log.info('settings:apply-startup ignored in dev (unpackaged)')
}
