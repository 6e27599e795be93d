import { Emitter, type Unsubscribe } from '@shared/events'
import {
  DEFAULT_MAIN_STRINGS,
  fillMainString,
  type MainStringKey,
  type MainStrings,
  type MainStringValues,
} from '@shared/main-strings'

export interface PublishedStrings {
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
