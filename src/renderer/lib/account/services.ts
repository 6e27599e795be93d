import { startTokenKeepAlive } from '@renderer/lib/session/keep-alive'
import { setupOAuthCallbackListener } from './browser-sign-in'

/** Once per page of the main window's kind. */
export function startSessionServices(): void {
  startTokenKeepAlive()
  setupOAuthCallbackListener()
}
