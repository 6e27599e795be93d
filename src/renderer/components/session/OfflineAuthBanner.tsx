import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { useOfflineAuthState } from '@renderer/lib/session/use-offline-auth-state'
import { WifiOff } from 'lucide-react'
import { useDismissedForRun } from './use-dismissed-for-run'
import { sessionWords } from './words'

const SESSION_DISMISS_KEY = 'offline-auth-banner-dismissed'

export function OfflineAuthBanner() {
  const { t } = useT(sessionWords)
  const { state, degradedNow } = useOfflineAuthState()
  const [isDismissed, dismiss] = useDismissedForRun(SESSION_DISMISS_KEY)
  if (!degradedNow || !state?.mayUseGrace || isDismissed) return null

  const title = t('offlineAuthBanner', { days: state.daysRemaining })
  return <NotificationBanner intent="info" variant="strip" icon={WifiOff} title={title} onDismiss={dismiss} />
}
