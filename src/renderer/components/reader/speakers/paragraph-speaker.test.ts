/*
 * Checks the plain functions behind the menu on a paragraph's speaker: which lines a time span
 * covers, how far a change may reach, and how the choices are grouped. They work on arrays, so
 * nothing is rendered, and the second test passes the scopes from one function on to the next.
 */
import { expect, test } from 'vitest'
import {
  groupSpeakerChoices,
  type LineRange,
  paragraphScopes,
  requestForScope,
  type SpeakerChoice,
  segmentRangeForSpan,
} from './paragraph-speaker'

/**
 * The middles are 5, 15, 25 and 35. The span 0 to 20 holds 5 and 15, while 21 to 22 holds none and
 * falls back to the line around 21.
 */
const LINES = [0, 10, 20, 30].map((start) => ({ start, end: start + 10, text: 'x' }))

test.each([
  ['two lines', 0, 20, { from: 0, through: 1 }],
  ['a part of one line', 21, 22, { from: 2, through: 2 }],
  ['an end before its start', 15, 3, { from: 1, through: 1 }],
  ['nothing', 90, 95, null],
])('a paragraph with %s', (_, start, end, expected) => {
  expect(segmentRangeForSpan(LINES, start, end)).toEqual(expected)
})

test('a change reaches the paragraph, its run or all later ones, as far as there are any', () => {
  const rangeOf = (index: number): LineRange => ({ from: index, through: index })
  const scopes = ['A', 'A', 'B', 'A'].map((_, index, shown) => paragraphScopes(shown, rangeOf, index))
  expect(scopes).toEqual([
    { run: { from: 0, through: 1 }, later: true },
    { run: null, later: true },
    { run: null, later: false },
    { run: null, later: false },
  ])
  const change = { kind: 'revert' } as const
  const requestFrom = (index: number, scope: 'run' | 'later') =>
    requestForScope(rangeOf(index), scopes[index] ?? { run: null, later: false }, scope, change)
  // Paragraph 3 has nothing after it, so asking for `later` there changes just its own line.
  expect([requestFrom(0, 'run'), requestFrom(0, 'later'), requestFrom(3, 'later')]).toEqual([
    { from: 0, through: 1, change },
    { from: 0, through: 0, change, laterSameSpeaker: true },
    { from: 3, through: 3, change },
  ])
})

test('a recent choice stands first, and the filter does not bring it back into its group', () => {
  const change = { kind: 'revert' } as const
  const choices: SpeakerChoice[] = [
    { key: 'a', name: 'Ann', group: 'speakers', change, recentRank: 1 },
    { key: 'b', name: 'Ben', group: 'speakers', change, recentRank: 0 },
    { key: 'c', name: 'Cara', group: 'people', change },
  ]
  // The current speaker `a` stays in its group despite its rank.
  const keysOf = (filter: string) =>
    Object.values(groupSpeakerChoices(choices, 'a', filter)).map((group) => group.map(({ key }) => key).join())
  expect([keysOf(''), keysOf(' BEN')]).toEqual([
    ['b', 'a', 'c'],
    ['b', '', ''],
  ])
})
