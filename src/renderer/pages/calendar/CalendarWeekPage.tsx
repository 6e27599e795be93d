import { ComingPage } from '@renderer/components/page/ComingPage'
import { useT } from '@renderer/lib/i18n'
import { calendarWords } from './words'

export default function CalendarWeekPage() {
  const { t } = useT(calendarWords)
  return (
    <ComingPage title={t('v2ShellCalendar')} heading={t('comingCalendarTitle')} description={t('comingCalendarBody')} />
  )
}
