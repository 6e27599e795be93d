import { DEFAULT_MAIN_STRINGS } from '@shared/main-strings'
import { expect, test } from 'vitest'
import { formatTraySyncFailureTooltip } from '.'

const POLISH = {
  ...DEFAULT_MAIN_STRINGS,
  traySyncFailureOne: '{count} nagranie',
  traySyncFailureOther: '{count, plural, few {# nagrania} other {# nagrań}}',
}

test.each([
  { locale: 'ja', count: 1, text: '1 recording could not sync' },
  { locale: 'ru', count: 21, text: '21 recordings could not sync' },
  { locale: 'pl', strings: POLISH, count: 1, text: '1 nagranie' },
  { locale: 'pl', strings: POLISH, count: 3, text: '3 nagrania' },
  { locale: 'pl', strings: POLISH, count: 5, text: '5 nagrań' },
])('$count sync failures under $locale read $text', ({ count, strings, locale, text }) => {
  expect(formatTraySyncFailureTooltip(count, strings, locale)).toBe(text)
})
