/*
 * Checks that `forwardAnswer` leaves out thoughts even when their tags arrive in fragments.
 */
import { expect, test } from 'vitest'
import { forwardAnswer } from './language-model'

test.each([
  { written: 'Yes<think>or no</think>, on Friday.', sent: 'Yes, on Friday.' },
  { written: 'Yes.<think>cut off', sent: 'Yes.' },
  { written: 'a <thing> and b <t', sent: 'a <thing> and b <t' },
])('$written, a letter at a time, is passed on as $sent', ({ written, sent }) => {
  const pieces: string[] = []
  const answer = forwardAnswer((piece) => pieces.push(piece))
  for (const letter of written) answer.add(letter)
  // Releases the `<t` of the last case, held back as a possible tag.
  answer.end()
  expect(pieces.join('')).toBe(sent)
})
