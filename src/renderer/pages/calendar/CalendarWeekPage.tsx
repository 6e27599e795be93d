import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'

export default function CalendarWeekPage() {
  const { t } = useT('desktop')
  return (
    <ComingPage title={t('v2ShellCalendar')} heading={t('comingCalendarTitle')} description={t('comingCalendarBody')} />
  )
}
