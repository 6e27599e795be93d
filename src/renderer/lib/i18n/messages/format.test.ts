import { formatMessage } from '@shared/messages/format'
import { IcuSyntaxError, parseMessage } from '@shared/messages/parse'
import { expect, test } from 'vitest'
import { formatMoney } from './money'

const FILES = '{n, plural, =0 {none} zero {zero} one {# file} few {# few} other {# files}}'
const WHO = '{who, select, me {mine #} other {theirs}}'

test.each([
  { message: "It's { name } #1", values: { name: '{n}' }, text: "It's {n} #1" },
  { message: '{name} and {toString}', values: {}, text: '{name} and {toString}' },
  {
    message: '{a} {b, number} {c}',
    values: { a: 1234.5, b: '1234', c: '1234' },
    locale: 'de',
    text: '1.234,5 1.234 1234',
  },
  { message: FILES, values: { n: 1 }, text: '1 file' },
  { message: FILES, values: { n: '1234' }, text: '1,234 files' },
  { message: FILES, values: { n: 3 }, locale: 'pl', text: '3 few' },
  { message: FILES, values: { n: 0 }, locale: 'ar', text: 'none' },
  { message: FILES, values: {}, text: 'none' },
  { message: FILES, values: { n: 2 }, locale: 'not a locale', text: '2 files' },
  { message: `{n, plural, other {# ${WHO} #}}`, values: { n: 2, who: 'me' }, text: '2 mine # 2' },
  { message: WHO, values: { who: 'constructor' }, text: 'theirs' },
  { message: WHO, values: {}, text: 'theirs' },
  { message: '{a, select, other {first} other {second}}', values: {}, text: 'second' },
  { message: 'مع {name}', values: { name: 'Mara' }, locale: 'ar', text: 'مع \u2068Mara\u2069' },
])('$message reads $text', ({ message, values, locale, text }) => {
  expect(formatMessage(message, values, locale)).toBe(text)
})

test.each([
  ['ab}', 'Unexpected "}" at 2'],
  ['{n, plural, other {x', 'Missing "}"'],
  ['{n x}', 'Expected "," or "}" after n'],
  ['{n, number, percent}', 'Unsupported number style for n'],
  ['{n, date}', 'Unsupported argument type "date"'],
  ['{n, select}', 'Expected "," after select'],
  ['{n, plural, other {x} ', 'Unclosed plural for n'],
  ['{n, plural, one x}', 'Expected "{" after "one"'],
  ['{n, plural, one {x}}', 'plural for n needs an "other" case'],
])('the malformed %s is shown as written', (message, reason) => {
  expect(() => parseMessage(message)).toThrow(new IcuSyntaxError(reason))
  expect(formatMessage(message, { n: 1 })).toBe(message)
})

test('money shows cents only where there are some, or when asked to', () => {
  expect(formatMoney('en', 500)).toBe('$5')
  expect(formatMoney('en', 250)).toBe('$2.50')
  expect(formatMoney('en', 500, 'eur', { exact: true })).toBe('€5.00')
  expect(formatMoney('pt-BR', 250)).toBe('US$\u00a02,50')
  expect(formatMoney('de', 250, 'no currency')).toBe('$2.50')
})
