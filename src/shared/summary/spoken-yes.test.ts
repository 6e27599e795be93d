/*
 * Checks that a yes counts as a whole word where words are spaced, and that greetings holding a
 * yes word, like 你好, don't count.
 */
import { expect, test } from 'vitest'
import { holdsYesPhrase } from './spoken-yes'

test.each([
  ['en', 'Yes, I’m Bob.', true],
  ['en', 'Yesterday I took the measurements.', false],
  ['ru', 'Да, меня зовут Анна.', true],
  ['ru', 'Когда?', false],
  ['zh', '你好，我是Bob', false],
  ['zh', '你好，好的，我是Bob', true],
  ['pt', 'Olá, tudo bem?', false],
] as const)('in %s, %j holds a yes: %s', (language, heard, isYes) => {
  expect(holdsYesPhrase(heard, [language])).toBe(isYes)
})
