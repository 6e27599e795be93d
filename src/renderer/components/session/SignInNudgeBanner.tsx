import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useAuth } from '@renderer/lib/account/auth-store'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useDesktopSetting } from '@renderer/lib/settings'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useQuery } from '@tanstack/react-query'
import { Cloud } from 'lucide-react'
import { useDismissedForRun } from './use-dismissed-for-run'
import { sessionWords } from './words'

const DISMISS_KEY = 'qv_signin_nudge_dismissed'

/** Tells somebody who has a model on this computer what an account adds. */
export function SignInNudgeBanner() {
  const { t } = useT(sessionWords)
  const { isInitialized, isAuthenticated } = useAuth()
  const isStopped = useDesktopSetting('signin_nudge_stopped') === 'true'
  const [isDismissed, dismiss] = useDismissedForRun(DISMISS_KEY)
  const readyModel = useQuery({ queryKey: ['sign-in-nudge'], queryFn: hasReadyModel, gcTime: 0 })
  useSubscription(desktop.offline.models.onComplete, () => void readyModel.refetch())

  if (!isInitialized || isAuthenticated || !readyModel.data || isStopped || isDismissed) return null
  return <NotificationBanner intent="info" icon={Cloud} title={t('signInNudge')} onDismiss={dismiss} />
}

async function hasReadyModel(): Promise<boolean> {
  const models = await desktop.offline.models.listStates().catch(() => [])
  return models.some((model) => model.state === 'ready')
}
