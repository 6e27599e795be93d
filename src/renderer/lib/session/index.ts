import { setupOAuthCallbackListener } from './browser-sign-in'
import { startTokenKeepAlive } from './keep-alive'

export { getAccessToken } from './access-token'
export { type BlockingActivity, captureBlockingSignOut } from './blocking-activity'
export { performSignOutCleanup } from './cleanup'
export { useSignOutGuard } from './use-sign-out-guard'
export { useUserProfile } from './use-user-profile'

/** Once per page of the main window's kind. */
export function startSessionServices(): void {
  startTokenKeepAlive()
  setupOAuthCallbackListener()
}
