import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { Laptop } from 'lucide-react'
import { useState } from 'react'
import { localModeViewWords } from './words'

const dismissedKey = () => namespacedCacheKey('local-mode-start-tip', 'dismissed')

/** Shows until the signed-in user dismisses it. */
export function LocalModeStartTip() {
  const { t } = useT(localModeViewWords)
  const [isDismissed, setIsDismissed] = useState(() => localStore.read(dismissedKey()) === 'true')
  if (isDismissed) return null

  function dismiss() {
    localStore.write(dismissedKey(), 'true')
    setIsDismissed(true)
  }

  return (
    <NotificationBanner
      intent="info"
      icon={Laptop}
      title={t('localStartTipTitle')}
      body={t('localStartTipBody')}
      onDismiss={dismiss}
    />
  )
}
