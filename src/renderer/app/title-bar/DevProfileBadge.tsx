/*
 * Shows a badge while the app runs on a development profile, which it learns from the main process
 * once per mount.
 */
import { Badge } from '@renderer/components/ui/Badge'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useEffect, useState } from 'react'
import { titleBarWords } from './words'

export function DevProfileBadge() {
  const { t } = useT(titleBarWords)
  if (!useDevProfile()) return null
  return (
    <Badge variant="secondary" title={t('titleBarDevProfileHint')}>
      {t('titleBarDevProfile')}
    </Badge>
  )
}

function useDevProfile(): boolean {
  // False until the answer comes, and still false after a failed call, so the badge does not flash
  // up in an ordinary profile.
  const [isDevProfile, setIsDevProfile] = useState(false)
  useEffect(() => {
    desktop.system
      .getProfileInfo()
      .then((profile) => setIsDevProfile(profile.devProfile), logFailure('[TitleBar] system:profileInfo unavailable:'))
  }, [])
  return isDevProfile
}
