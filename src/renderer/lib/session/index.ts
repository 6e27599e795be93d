/*
 * The session's entry point for the rest of the app, which also starts its background work.
 */
import { setupOAuthCallbackListener } from '@renderer/lib/account/browser-sign-in'
import { startTokenKeepAlive } from './keep-alive'

export { useSignOutGuard } from '@renderer/components/session/use-sign-out-guard'
export { type BlockingActivity, captureBlockingSignOut } from '@renderer/lib/account/blocking-activity'
export { useUserProfile } from '@renderer/lib/account/use-user-profile'
export { getAccessToken } from './access-token'
export { performSignOutCleanup } from './cleanup'

/** Once per page of the main window's kind. */
export function startSessionServices(): void {
  // A repeated call adds no second timer: it gets the stop function of the running one.
  startTokenKeepAlive()
  setupOAuthCallbackListener()
}
