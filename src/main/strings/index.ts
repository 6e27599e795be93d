import { Emitter, type Unsubscribe } from '@shared/events'
import {
  type CountedMainStringKey,
  DEFAULT_MAIN_STRINGS,
  fillMainString,
  type MainStringKey,
  type MainStrings,
  type MainStringValues,
} from '@shared/main-strings'
import { formatMessage } from '@shared/messages/format'
import { safeLocale } from '@shared/messages/locale'
import { MINUTE } from '@shared/time/durations'

interface PublishedStrings {
  locale: string
  strings: Partial<MainStrings>
}

const events = new Emitter<{ changed: [] }>()
let table: MainStrings = DEFAULT_MAIN_STRINGS
let locale = 'en'

/** The published texts, with English for those that were not published. */
export function getMainStrings(): MainStrings {
  return table
}

export function getMainStringsLocale(): string {
  return locale
}

export function mainText(key: MainStringKey, values?: MainStringValues): string {
  return fillMainString(table[key], values)
}

export function onMainStringsChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}

export function setMainStrings(published: PublishedStrings): void {
  table = { ...DEFAULT_MAIN_STRINGS, ...published.strings }
  locale = published.locale
  events.emit('changed')
}

/** The text in the plural form for `count`. */
export function countedMainText(
  key: CountedMainStringKey,
  count: number,
  strings = getMainStrings(),
  locale = getMainStringsLocale(),
): string {
  return formatMessage(strings[key], { count }, locale, pluralLocaleOf(key, strings, locale))
}

/** A text that was not translated has English plural cases, whatever the language around it. */
export function pluralLocaleOf(key: CountedMainStringKey, strings: MainStrings, locale: string): string {
  return strings[key] === DEFAULT_MAIN_STRINGS[key] ? 'en' : safeLocale(locale)
}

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
