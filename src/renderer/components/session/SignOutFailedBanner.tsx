import { useAuthStore } from '@renderer/stores/auth'
import { NotificationBanner } from '../ui/NotificationBanner'

/** Somebody who walks away from a shared computer must not believe that they are signed out. */
export function SignOutFailedBanner() {
  const error = useAuthStore((state) => state.error)
  const clearError = useAuthStore((state) => state.clearError)
  return error && <NotificationBanner intent="error" variant="strip" title={error} onDismiss={clearError} />
}
