import { formatDate } from '@renderer/lib/dates'
import { desktop } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { BACKUP_STORAGE_FULL_EVENT } from '@renderer/lib/recovery/backups/storage-full'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { calendarRecordPath } from '@shared/calendar/auto-record'
import { MINUTE } from '@shared/time/durations'
import { activityWords } from './words'

/** One toast for each thing that the main process or the backups have to say and that belongs to no page. */
export function useMainProcessNotices(goTo: (route: string) => void): void {
  const { t, locale } = useT(activityWords)

  useSubscription(desktop.reload.onBlockedWhileRecording, () => {
    notify('info', t('reloadBlockedTitle'), { id: 'reload-blocked', body: t('reloadBlockedBody') })
  })

  useWindowEvent(BACKUP_STORAGE_FULL_EVENT, () => {
    notify('warning', t('backupStorageFullTitle'), { id: 'backup-storage-full', body: t('backupStorageFullBody') })
  })

  useSubscription(desktop.calendar.onReminder, ({ eventId, title, startTime }) => {
    const record = () => goTo(calendarRecordPath(eventId))
    notify('info', title, {
      id: `reminder:${eventId}`,
      body: t('reminderStartsAt', { time: formatDate(startTime, 'time', locale) }),
      // Whoever is elsewhere has a notification, and comes for the button when the meeting begins. The time of a toast
      // stands still while the window is minimised.
      duration: document.hasFocus() || document.hidden ? MINUTE : startTime - Date.now() + MINUTE,
      action: { label: t('reminderRecord'), onClick: record },
    })
  })

  useSubscription(desktop.offline.voice.inPerson.onNotice, (notice) => {
    if (notice.kind === 'forgotten') {
      void import('@renderer/lib/people/queries').then((people) => people.refreshPeopleAndVoices())
      const body = notice.isWaiting ? t('voiceForgottenLater') : undefined
      notify('success', t('voiceForgotten', { name: notice.name }), { body })
    } else if (notice.kind === 'failed') notify('error', t('voiceNotSure'), { body: t('voiceNotAskedBody') })
    else notify('info', t('voiceNotSure'), { body: t('voiceNotSureBody') })
  })
}
