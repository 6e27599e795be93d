import { AIConsentModal } from '@renderer/components/consent/AIConsentModal'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useT } from '@renderer/lib/i18n'
import { useSignOutPostponed } from '@renderer/lib/session/force-sign-out'
import { OfflineAuthBanner } from './OfflineAuthBanner'
import { sessionWords } from './words'

/** Mounted once, above the routed page: its banners take their room there. */
export function SessionHosts() {
  const userId = useAuthStore((state) => state.user?.id)
  if (!userId) return null
  return (
    <>
      <OfflineAuthBanner />
      <SignOutPostponedBanner />
      <SignOutFailedBanner />
      <AIConsentModal key={userId} />
    </>
  )
}

function SignOutPostponedBanner() {
  const { t } = useT(sessionWords)
  if (!useSignOutPostponed()) return null
  return (
    <NotificationBanner
      intent="warning"
      variant="strip"
      title={t('signOutPostponedTitle')}
      body={t('signOutPostponedBody')}
    />
  )
}

/** Somebody who walks away from a shared computer must not believe that they are signed out. */
function SignOutFailedBanner() {
  const error = useAuthStore((state) => state.error)
  const clearError = useAuthStore((state) => state.clearError)
  return error && <NotificationBanner intent="error" variant="strip" title={error} onDismiss={clearError} />
}
