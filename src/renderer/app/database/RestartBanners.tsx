import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useEffect, useState } from 'react'
import { databaseWords } from './words'

/** It cannot be dismissed: until the restart, a list that looks empty may only be unreadable. */
export function DbDamagedBanner() {
  const { t } = useT(databaseWords)
  const [isDamaged, setIsDamaged] = useState(false)
  const [restart, isRestarting] = useBusyAction(() => desktop.app.relaunch())
  useSubscription(desktop.app.onDbDamaged, () => setIsDamaged(true))
  useEffect(() => {
    desktop.app
      .isDbDamaged()
      .then((damaged) => damaged && setIsDamaged(true), logFailure('[Database] its state could not be read:'))
  }, [])
  if (!isDamaged) return null

  return (
    <NotificationBanner
      intent="error"
      variant="strip"
      title={t('dbDamagedTitle')}
      body={t('dbDamagedBody')}
      action={{ label: t('dbDamagedRestart'), onClick: restart, loading: isRestarting }}
    />
  )
}
