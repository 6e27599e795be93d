/*
 * Pins down what the search takes for a whole word, that a match stays within one line, and how a
 * place on the page becomes the number of a match.
 */
import { describe, expect, test } from 'vitest'
import { countTranscriptMatches, findRanges, occurrenceAt } from './transcript-find'

test.each([
  ['jon', 'Jon said hi. Jonas left Jon’s bag.', ['Jon', 'Jon']],
  ['New York', 'new \n york, not New Yorkers', ['new \n york']],
  ['C++ (old)', 'We use C++ (old) here', ['C++ (old)']],
  ['-5 %', 'from -5 % to 5 %', ['-5 %']],
  ['Zoë', 'ZOË and Zoëtje', ['ZOË']],
  ['予算', '今年の予算は大きい', ['予算']],
  ['  ', 'nothing to find', []],
])('%s is found as whole words, whatever its case', (find, text, expected) => {
  expect(findRanges(text, find).map(({ start, end }) => text.slice(start, end))).toEqual(expected)
})

test('no match runs from one line into the next', () => {
  expect(countTranscriptMatches(['in New', 'York and New York'], 'new york')).toBe(1)
})

describe('the occurrence at a place', () => {
  const LINES = ['Jon said hi.', 'Then Jon left.']
  const WORDS = LINES.flatMap((line) => line.split(' '))

  // Each row gives the units, the index of one, an offset in it, the text to find and the expected
  // match, counted from 0. For the blank, "Then" begins at 13 in the joined text, so the place is
  // 17, and "Jon" at 18 is accepted because it starts one further on.
  test.each([
    ['among words', WORDS, 4, 0, 'Jon', 1],
    ['among lines', LINES, 1, 5, 'Jon', 1],
    ['on the blank before it', LINES, 1, 4, 'Jon', 1],
    ['of several words', WORDS, 3, 0, 'then jon', 0],
    ['where nothing matches', WORDS, 1, 0, 'Jon', null],
    ['beyond the last word', WORDS, 9, 0, 'Jon', null],
    ['in a script without blanks', ['予', '算', 'OK', '予', '算'], 3, 0, '予算', 1],
    ['after a wide sign', ['本当？', '予算'], 1, 0, '？予算', 0],
  ])('%s', (_, units, unit, offset, find, expected) => {
    expect(occurrenceAt(units, unit, offset, find)).toBe(expected)
  })
})
