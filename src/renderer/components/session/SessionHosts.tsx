import { AIConsentModal } from '@renderer/components/consent/AIConsentModal'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { OfflineAuthBanner } from './OfflineAuthBanner'
import { SignOutFailedBanner } from './SignOutFailedBanner'
import { SignOutPostponedBanner } from './SignOutPostponedBanner'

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
