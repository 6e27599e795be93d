import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useAuthStore } from '@renderer/lib/account/auth-store'

/** Somebody who walks away from a shared computer must not believe that they are signed out. */
export function SignOutFailedBanner() {
  const error = useAuthStore((state) => state.error)
  const clearError = useAuthStore((state) => state.clearError)
  return error && <NotificationBanner intent="error" variant="strip" title={error} onDismiss={clearError} />
}
