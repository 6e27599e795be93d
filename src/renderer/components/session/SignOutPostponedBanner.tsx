import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { useSignOutPostponed } from '@renderer/lib/session/force-sign-out'
import { sessionWords } from './words'

export function SignOutPostponedBanner() {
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
