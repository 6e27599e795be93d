/*
 * Runs three pure helpers of the Ask bar through tables of cases: the turns a catch-up reads, the
 * commands a typed query finds, and whether a sentence asks to change the notes. Labels come from
 * the real word list, so a changed label can break a search case.
 */
import { MINUTE } from '@shared/time/durations'
import { expect, test } from 'vitest'
import { isEditRequest } from './edit-prompt'
import { searchCommands } from './slash-commands'
import { recentTurnsForCatchUp } from './transcript'

// `first` is the index of the oldest turn kept. In the third case the newest start is 9 minutes;
// the missing time counts as 0 and falls outside the window, 8 minutes is inside, and the NaN turn
// stays because it follows.
test.each([
  { name: 'the last 12 without times', starts: Array(20).fill(0), first: 8 },
  { name: 'the last five minutes', starts: [MINUTE, 5 * MINUTE, 10 * MINUTE], first: 1 },
  {
    name: 'a turn without a time with the one before it',
    starts: [MINUTE, undefined, 8 * MINUTE, Number.NaN, 9 * MINUTE],
    first: 2,
  },
  { name: 'at most 60', starts: Array(200).fill(MINUTE), first: 140 },
])('a catch-up reads $name', ({ starts, first }) => {
  const turns = starts.map((startMs, index) => ({ text: `${index}`, startMs }))
  // The blank turn at 99 minutes must be dropped before the newest start is sought, or it alone
  // would be within the window.
  expect(recentTurnsForCatchUp([...turns, { text: ' ', startMs: 99 * MINUTE }])).toEqual(turns.slice(first))
})

test.each([
  { query: '', phase: 'after', names: ['summary', 'actions', 'decisions', 'email', 'slack', 'check'] },
  { query: 'email', phase: 'during', names: [] },
  { query: ' FOLLOW ', phase: 'after', names: ['email'] },
  { query: 'tod', phase: 'during', names: ['actions'] },
  { query: 'odo', phase: 'during', names: [] },
] as const)('"/$query" $phase the meeting finds $names', ({ query, phase, names }) => {
  expect(searchCommands(query, phase).map(({ name }) => name)).toEqual(names)
})

// Without `followsAnswer`, "this" and "it" mean the notes. The list of risks has a verb and names
// the notes, and fails only because it makes something new.
test.each([
  ['Make this shorter', true],
  ['please remove the budget section', true],
  ['Translate my notes into French', true],
  ['Translate what Ana said', false],
  ['Make a list of risks from my notes', false],
  ['Rewrite this meeting as a poem', false],
  ['Make it by Friday, did she say that?', false],
])('"%s" changes the notes: %s', (text, isEdit) => {
  expect(isEditRequest(text)).toBe(isEdit)
})
