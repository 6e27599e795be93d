import { type CountedMainStringKey, DEFAULT_MAIN_STRINGS, type MainStrings } from '@shared/main-strings'
import { formatMessage } from '@shared/messages/format'
import { safeLocale } from '@shared/messages/locale'
import { getMainStrings, getMainStringsLocale } from './table'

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
