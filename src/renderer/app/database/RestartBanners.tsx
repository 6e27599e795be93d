/** What a restart mends. Neither can be dismissed: until then, an empty list may only be an unreadable one. */
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useEffect, useState } from 'react'
import { databaseWords } from './words'

export function DbDamagedBanner() {
  const { t } = useT(databaseWords)
  const [isDamaged, setIsDamaged] = useState(false)
  useSubscription(desktop.app.onDbDamaged, () => setIsDamaged(true))
  useEffect(() => {
    desktop.app
      .isDbDamaged()
      .then((damaged) => damaged && setIsDamaged(true), logFailure('[Database] its state could not be read:'))
  }, [])
  if (!isDamaged) return null
  return <RestartBanner title={t('dbDamagedTitle')} body={t('dbDamagedBody')} restart={t('dbDamagedRestart')} />
}

/** Recordings are safe, but nothing on this computer transcribes, summarises or sends them. */
export function LocalWorkFailedBanner() {
  const { t } = useT(databaseWords)
  const [reason, setReason] = useState('')
  useEffect(() => {
    desktop.app
      .getOfflineInitFailure()
      .then((failure) => setReason(failure?.message ?? ''), logFailure('[App] the state of local work is unknown:'))
  }, [])
  if (!reason) return null
  return (
    <RestartBanner
      title={t('localWorkFailedTitle')}
      body={t('localWorkFailedBody', { reason })}
      restart={t('localWorkFailedRestart')}
    />
  )
}

function RestartBanner({ title, body, restart }: { title: string; body: string; restart: string }) {
  const [relaunch, isRestarting] = useBusyAction(() => desktop.app.relaunch())
  return (
    <NotificationBanner
      intent="error"
      variant="strip"
      title={title}
      body={body}
      action={{ label: restart, onClick: relaunch, loading: isRestarting }}
    />
  )
}
