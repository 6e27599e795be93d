import { expect, test } from 'vitest'
import { type LiveLine, restoreCorrections } from './corrections'

const line = (start: number, end: number, text: string, recognizedText?: string): LiveLine => ({
  start,
  end,
  text,
  ...(recognizedText !== undefined && { recognizedText }),
})

const OPENING = 'Good morning. Mister Dashwood is here. Please'
const REST = 'try again. The echo test is done.'
const HEARD = [line(0, 2, 'Good morning.'), line(2, 5, 'Mister Dashwood is here.'), line(6, 8, 'Please try again.')]

test.each([
  ['names', OPENING.replace('Dashwood', 'Ashwood'), 'Good morning.|Mister Ashwood is here.|Please try again.'],
  ['the first word', OPENING.replace('Good', 'Fine'), 'Fine morning.|Mister Dashwood is here.|Please try again.'],
  ['the last word', OPENING.replace('Please', 'Now'), 'Good morning.|Mister Dashwood is here.|Now try again.'],
  [
    'added words',
    OPENING.replace('is here', 'is not here'),
    'Good morning.|Mister Dashwood is not here.|Please try again.',
  ],
  ['removed words', OPENING.replace('Good morning. ', ''), 'Mister Dashwood is here.|Please try again.'],
  ['capital letters', OPENING.replace('here', 'HERE'), 'Good morning.|Mister Dashwood is HERE.|Please try again.'],
  [
    'two corrections',
    OPENING.replace('Good', 'Fine').replace('here', 'there'),
    'Fine morning.|Mister Dashwood is there.|Please try again.',
  ],
])('the lines of the pass get %s as the person corrected them', (_, corrected, expected) => {
  const restored = restoreCorrections(HEARD, [line(0, 7, corrected, OPENING), line(7, 12, REST)])
  expect(restored.map(({ text }) => text).join('|')).toBe(expected)
})

test.each([
  ['added words', 'The budget is fixed.', 'The budget is not going to be fixed.'],
  ['a removed repetition', 'Thank you. Thank you. The budget is fixed.', 'Thank you. The budget is fixed.'],
  ['a removed first word', 'Uh the budget is fixed.', 'The budget is fixed.'],
])('a correction that the pass has heard by itself is not made twice: %s', (_, recognized, typed) => {
  const live = line(0, 9, `${typed} Good, please go on`, `${recognized} Good, please go on`)
  const heard = [line(0, 2, 'Good morning.'), line(2, 6, typed), line(6, 9, 'Good. Please go on.')]
  expect(restoreCorrections(heard, [live])).toEqual(heard)
})

test('the right one of two equal phrases is corrected, also where the pass heard another word', () => {
  const live = [
    line(0, 4, 'Try again. The larch.'),
    line(4, 9, 'Try once more. The oak by the sea.', 'Try again. The oak by the see.'),
  ]
  const heard = [line(0, 2, 'Try again.'), line(2, 4, 'The larch.'), line(4, 9, 'Try again. The oak by the C.')]
  expect(restoreCorrections(heard, live).map(({ text }) => text)).toEqual([
    'Try again.',
    'The larch.',
    'Try once more. The oak by the sea.',
  ])
})

test('a correction is made although the next person says the corrected word, too', () => {
  const live = [line(0, 1, 'Yeah.', 'Yes.'), line(1, 2, 'Yeah.')]
  const restored = restoreCorrections([line(0, 1, 'Yes.'), line(1, 2, 'Yeah.')], live)
  expect(restored.map(({ text }) => text)).toEqual(['Yeah.', 'Yeah.'])
})

test.each([
  [
    'a script without spaces',
    '木材の予算です。',
    '木材の予告です。',
    '今日は木材の予算です。',
    '今日は木材の予告です。',
  ],
  ['a line that the pass has not heard', 'Hello Ann.', 'Hello Anna.', 'Hello Anna.', 'Hello Anna.'],
  [
    'a line that the pass has heard right',
    'Newark is nice.',
    'New York is nice.',
    'New York is nice.',
    'New York is nice.',
  ],
  ['a line in which the pass heard something else', 'Hello Ann.', 'Hello Anna.', 'Yellow van', 'Hello Anna.'],
])('a correction in %s', (_, recognized, corrected, heard, expected) => {
  expect(restoreCorrections([line(0, 4, heard)], [line(0, 4, corrected, recognized)])).toEqual([line(0, 4, expected)])
})
