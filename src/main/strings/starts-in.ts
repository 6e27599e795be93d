import { fillMainString, type MainStrings } from '@shared/main-strings'
import { MINUTE } from '@shared/time/durations'
import { getMainStrings } from './table'

/** How soon an event starts, such as "in 1 h 5 min". */
export function formatStartsIn(startsAt: number, now: number, strings: MainStrings = getMainStrings()): string {
  const allMinutes = Math.round((startsAt - now) / MINUTE)
  if (allMinutes <= 0) return strings.timeNow
  if (allMinutes < 60) return fillMainString(strings.timeInMinutes, { count: allMinutes })
  const hours = Math.floor(allMinutes / 60)
  const minutes = allMinutes % 60
  return minutes === 0
    ? fillMainString(strings.timeInHours, { count: hours })
    : fillMainString(strings.timeInHoursMinutes, { hours, minutes })
}
