/*
 * Checks that stored dismissals are read entry by entry, pruned by age and number, and kept in
 * memory when they cannot be written.
 */
import { expect, test } from 'vitest'
import {
  addDismissal,
  DISMISSED_MAX_AGE_MS,
  DISMISSED_MAX_ENTRIES,
  parseDismissals,
  saveDismissals,
} from './dismissals'

const NOW = 10 * DISMISSED_MAX_AGE_MS

const idsOf = (stored: unknown) => [...parseDismissals(JSON.stringify(stored), NOW).keys()]

test('what is damaged hides nothing, and does not spoil what is sound', () => {
  for (const text of [null, '', '{{{', '{"id":"a"}', '"a"', '7']) expect(parseDismissals(text, NOW).size).toBe(0)
  expect(idsOf([null, 'a', { id: '', at: NOW }, { id: 'b' }, { id: 'c', at: `${NOW}` }, { id: 'd', at: NOW }])).toEqual(
    ['d'],
  )
})

test('the oldest go, by age and by number', () => {
  // An entry exactly at the maximum age stays; one millisecond more and it goes.
  const edge = NOW - DISMISSED_MAX_AGE_MS
  expect(
    idsOf([
      { id: 'stays', at: edge },
      { id: 'goes', at: edge - 1 },
    ]),
  ).toEqual(['stays'])
  // One entry too many, newest first. The result comes back oldest first, hence the reversal, and
  // lacks only the last.
  const many = Array.from({ length: DISMISSED_MAX_ENTRIES + 1 }, (_, age) => ({ id: `${age}`, at: NOW - age }))
  expect(idsOf(many).toReversed()).toEqual(many.slice(0, -1).map(({ id }) => id))
})

test('a dismissal keeps its first time, and holds although it cannot be stored', () => {
  const once = addDismissal(new Map(), 'a', NOW)
  expect(addDismissal(once, 'a', NOW + 1)).toBe(once)
  expect(saveDismissals({ read: () => null, writeJson: () => false }, 'key', once, NOW)).toEqual(once)
})
