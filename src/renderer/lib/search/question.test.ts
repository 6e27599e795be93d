import { expect, test } from 'vitest'
import { looksLikeQuestion } from './question'

test.each([
  ['who decided', true],
  ['chi ha deciso', true],
  ['dove ci vediamo', true],
  ['hat Ewa zugesagt', true],
  ['budget Berlin', false],
  ['come together', false],
])('%j is a question: %s', (typed, expected) => {
  expect(looksLikeQuestion(typed)).toBe(expected)
})
