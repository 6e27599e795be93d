import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useRecoverableCount } from '@renderer/lib/recovery/count'
import { SidebarPill } from '../SidebarPill'
import { statusWords } from '../words'

/** Stays until the recordings are dealt with, unlike their row in the activity centre, which can be dismissed. */
export function RecoveryPill() {
  const { t } = useT(statusWords)
  const goTo = useGoTo()
  const count = useRecoverableCount()
  if (!count) return null
  return (
    <SidebarPill
      tone="warn"
      text={t('recoveryPill', { count })}
      title={t('recoveryPillTitle', { count })}
      onClick={() => goTo(PLACES.recover.href)}
    />
  )
}
