import { holdsCachesOfAnotherUser } from '@main/cache/ownership'
import { getUpcomingCalendarEvents } from '@main/database/cache/calendar-events'
import { getDatabase } from '@main/database/connection'
import { getSetting } from '@main/database/settings'
import { getCurrentUserId } from '@main/session'
import { safeLocale } from '@shared/messages/locale'

export interface TrayEventRow {
  id: string
  title: string
  start_time: number
}

const DEFAULT_COUNT = 5
const MAX_COUNT = 20

/** Null when the tray shows no calendar: it is switched off, or nobody is signed in whose calendar it would be. */
export function trayUpcomingEvents(): TrayEventRow[] | null {
  const userId = getCurrentUserId()
  if (!userId || getSetting('calendar_in_tray') === 'false') return null
  const asked = Number.parseInt(getSetting('calendar_tray_count') ?? '', 10)
  const count = Number.isFinite(asked) ? Math.min(MAX_COUNT, Math.max(1, asked)) : DEFAULT_COUNT
  try {
    if (holdsCachesOfAnotherUser(getDatabase(), userId)) return []
    return getUpcomingCalendarEvents(getDatabase(), count).map(({ id, title, startTime }) => ({
      id,
      title,
      start_time: startTime,
    }))
  } catch {
    return []
  }
}

/** The time alone for today, else with the weekday. */
export function formatTrayEventTime(start: number, now: number, locale: string): string {
  const day = new Date(start)
  const tag = safeLocale(locale)
  const time = day.toLocaleTimeString(tag, { timeStyle: 'short' })
  const isToday = day.toDateString() === new Date(now).toDateString()
  return isToday ? time : `${day.toLocaleDateString(tag, { weekday: 'short' })} ${time}`
}
