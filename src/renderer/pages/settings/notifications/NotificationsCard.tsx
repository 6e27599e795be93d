import type { NotificationPreferences } from '@bridge/namespaces/notifications'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { afterStopWords } from '@renderer/meeting/after-stop/words'
import { useQuery } from '@tanstack/react-query'
import { DesktopToggle, SettingsRows } from '../rows'
import { SettingsCard } from '../SettingsCard'
import { SettingsCards } from '../SettingsCards'
import { notifyNotSaved } from '../save-setting'
import { settingsWords } from '../words'
import { writeField } from '../write-field'
import { EmailNotificationsCard } from './EmailNotificationsCard'

const QUERY_KEY = ['desktop-notification-preferences']

const SWITCHES = ['recordingSaved', 'uploadComplete', 'updateAvailable', 'soundEnabled'] as const

export function NotificationsSection() {
  return <SettingsCards cards={{ desktop: <NotificationsCard />, email: <EmailNotificationsCard /> }} />
}

function NotificationsCard() {
  const { t } = useT(settingsWords)
  const afterStop = useT(afterStopWords)
  const { data, isError } = useQuery({ queryKey: QUERY_KEY, queryFn: () => desktop.notifications.getPrefs() })

  async function toggleNotifPref(name: keyof NotificationPreferences, isOn: boolean) {
    try {
      await writeField<NotificationPreferences, typeof name>(QUERY_KEY, name, isOn, desktop.notifications.setPrefs)
      notify('success', t(isOn ? 'settingsNotificationEnabled' : 'settingsNotificationDisabled'), {
        id: 'notification-pref',
      })
    } catch (error) {
      console.warn('[SettingsV2] notification pref not saved:', error)
      notifyNotSaved()
    }
  }

  const labels: Record<keyof NotificationPreferences, string> = {
    // The only notification of this kind.
    recordingSaved: afterStop.t('afterStopNotifyTitle'),
    uploadComplete: t('notifyUploadComplete'),
    updateAvailable: t('notifyUpdateAvailable'),
    soundEnabled: t('notifySound'),
  }
  return (
    <SettingsCard title={t('notificationsTitle')} note={t(isError ? 'notificationsUnavailable' : 'notificationsNote')}>
      {!data && !isError && <Skeleton className="h-41" />}
      {data && (
        <SettingsRows>
          {SWITCHES.map((name) => (
            <DesktopToggle
              key={name}
              id={name}
              label={labels[name]}
              checked={data[name]}
              onChange={(isOn) => toggleNotifPref(name, isOn)}
            />
          ))}
        </SettingsRows>
      )}
    </SettingsCard>
  )
}
