/*
 * Checks that filling goes over the template once: placeholders and `$` patterns in inserted words
 * stay, as does a placeholder without a value.
 */
import { expect, test } from 'vitest'
import { fillTemplate } from './fill'

test('fills every placeholder and leaves the inserted words alone', () => {
  const filled = fillTemplate('{notes} | {transcript} | {notes} | {other}', {
    '{notes}': 'see {transcript}',
    '{transcript}': "costs $& or $$5, says $' {notes}",
  })
  expect(filled).toBe("see {transcript} | costs $& or $$5, says $' {notes} | see {transcript} | {other}")
})
