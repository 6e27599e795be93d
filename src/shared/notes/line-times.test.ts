/*
 * Checks that the times of lines survive edits and a trip through storage. Notes are written in a
 * shorthand that linesOf expands, so a row shows the state before and after one edit.
 */
import { expect, test } from 'vitest'
import {
  applyStoredNoteLineTimes,
  parseNoteLineTimes,
  reconcileNoteLineTimes,
  serializeNoteLineTimes,
} from './line-times'

const NOW = 99

/** "a@1|#h|" is a line with the time 1, a heading and an empty line. */
function linesOf(notes: string) {
  return notes.split('|').map((line) => {
    const [text = '', time] = line.split('@')
    return { text, heading: text.startsWith('#'), t: time ? Number(time) : null }
  })
}

test.each([
  ['a new line between two', 'a@1|b@2', 'a@1|new@99|b@2'],
  ['an edited line', 'a@1|b@2', 'ax@1|b@2'],
  ['an edited line that had no time', 'a|b', 'ax@99|b'],
  ['a moved line', 'a@1|b@2|c@3', 'c@3|a@1|b@2'],
  ['Enter in the middle of a line', 'ab@1', 'a@1|b@99'],
  ['headings and empty lines', 'a@1', '#a| |b@99'],
  ['a line that comes back', 'a@1|', 'a@1|cut@7'],
  ['the first key, although that text is remembered', 'a@1|', 'a@1|c@99'],
  ['lines added above and below at once', 'a@1|b@2', 'new@99|a@1|b@2|end@99'],
])('times after %s', (_name, before, after) => {
  const lines = linesOf(after).map(({ text, heading }) => ({ text, heading }))
  // Only texts that start with "c" are remembered, so a 7 can come from nowhere else.
  const known = (text: string) => (text.startsWith('c') ? 7 : undefined)
  expect(reconcileNoteLineTimes(linesOf(before), lines, NOW, known)).toEqual(linesOf(after))
})

test('stored times go back to lines of the same text, in their order', () => {
  const stored = parseNoteLineTimes(serializeNoteLineTimes(linesOf('#h|a@1|b|a@2')))
  // The stored times 1 and 2 are handed out in order, and the third "a" finds none left. "c" is
  // not stored and keeps its 5.
  expect(applyStoredNoteLineTimes(linesOf('a|#h|c@5|a|a'), stored)).toEqual(linesOf('a@1|#h|c@5|a@2|a'))
})

test.each([
  null,
  '{',
  'null',
  '{"v":2,"lines":[{"text":"a","t":1}]}',
  '{"v":1,"lines":{}}',
  '{"v":1,"lines":[null,{"text":"a","t":-1},{"text":1,"t":1},{"text":"a","t":"1"}]}',
])('%s holds no times', (json) => {
  expect(parseNoteLineTimes(json)).toEqual([])
})
