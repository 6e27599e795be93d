import type { LaunchValues } from '@shared/launch-values'
import type { PageTransport } from '@shared/page-transport'
import type { DesktopAPI } from './contract'
import { createDesktopAPI } from './create-desktop-api'

/** What the bridge puts on the global object of an application page. */
export interface BridgeGlobals {
  desktopAPI: DesktopAPI
  desktopLaunchValues: LaunchValues
}

export function installBridge(transport: PageTransport, scope: object): void {
  const desktopAPI = createDesktopAPI(transport)

  // A page that has just loaded owns no capture, so whatever still runs for this window was left by the page
  // before it. Requests keep their order: both are handled before anything that the new page can ask.
  desktopAPI.nativeSystemAudio.releaseOwner().catch(() => {})
  desktopAPI.recorder.releaseOwner().catch(() => {})

  const globals: BridgeGlobals = { desktopAPI, desktopLaunchValues: transport.launchValues as LaunchValues }
  for (const [name, value] of Object.entries(globals)) Object.defineProperty(scope, name, { value })
}
