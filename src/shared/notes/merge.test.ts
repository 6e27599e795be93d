/*
 * Checks `mergeNotes` by its exact output, down to the empty lines. The table covers single merges
 * from one base; the later tests mostly feed a merged text back in as `theirs`, where lines could
 * double or get lost. The last one adds AI markers.
 */
import { expect, test } from 'vitest'
import { mergeNotes } from './merge'

const BASE = '# Plan\n\nBudget 5\n\n- steel'

// Each row is the name, mine, theirs and the expected text. Where both changed a line, theirs
// comes first.
test.each([
  ['only this computer changed them', '# Plan', BASE, '# Plan'],
  ['only the other one did', BASE, `${BASE}\n- paint`, `${BASE}\n- paint`],
  ['items for the same list', `${BASE}\n- Eve`, `${BASE}\n- paint`, `${BASE}\n- paint\n- Eve`],
  ['the same item, and one more', `${BASE}\n- paint\n- Eve`, `${BASE}\n- paint`, `${BASE}\n- paint\n- Eve`],
  ['paragraphs at the end', `${BASE}\n\nCall Eve`, `${BASE}\n\nOrder`, `${BASE}\n\nOrder\n\nCall Eve`],
  ['different lines', BASE.replace('5', '6'), BASE.replace('steel', 'wood'), '# Plan\n\nBudget 6\n\n- wood'],
  ['the same line', BASE.replace('5', '6'), BASE.replace('5', '7'), '# Plan\n\nBudget 7\n\nBudget 6\n\n- steel'],
  ['one removed a line, the other added one', '# Plan\n\n- steel', `${BASE}\n- paint`, '# Plan\n\n- steel\n- paint'],
])('%s', (_name, mine, theirs, merged) => {
  expect(mergeNotes({ base: BASE, mine, theirs })).toBe(merged)
})

test('a line that is still being typed is there once, beside what came from the other computer', () => {
  const theirs = mergeNotes({ base: 'Plan', mine: 'Plan\n\nCall E', theirs: 'Plan\n\nOrder paint' })
  // `Call E` is in the base but not in mine, so it goes from `theirs` and `Call Eve` takes its
  // place.
  const next = mergeNotes({ base: 'Plan\n\nCall E', mine: 'Plan\n\nCall Eve', theirs })
  expect(next).toBe('Plan\n\nOrder paint\n\nCall Eve')
  const last = mergeNotes({ base: 'Plan\n\nOrder paint', mine: 'Plan\n\nOrder paint today', theirs: next })
  expect(last).toBe('Plan\n\nOrder paint today\n\nCall Eve')
})

test('notes that two computers began at once are there once, however often they are merged', () => {
  // An empty base makes everything one stretch: `theirs` has `Plan` and `Steel` already, so only
  // `Eve` is added.
  const versions = { base: '', mine: 'Plan\n\nSteel\n\nEve', theirs: 'Order\n\nPlan\n\nSteel' }
  const merged = 'Order\n\nPlan\n\nSteel\n\nEve'
  expect(mergeNotes(versions)).toBe(merged)
  expect(mergeNotes({ ...versions, theirs: merged })).toBe(merged)
})

test('what was typed after a merge that the editor does not show keeps the lines of the other computer', () => {
  const inCloud = mergeNotes({ base: 'Plan', mine: 'Plan\n- Eve', theirs: 'Plan\n- paint' })
  // The base is what the editor last had, without `- paint`, which therefore counts as an addition
  // of theirs.
  const next = mergeNotes({ base: 'Plan\n- Eve', mine: 'Plan\n- Eve\n- call', theirs: inCloud })
  expect(next).toBe('Plan\n- paint\n- Eve\n- call')
})

test('what the person typed stays outside the AI text that another computer has written anew', () => {
  const ai = (text: string) => `<!--ai-start-->\n${text}\n<!--ai-end-->`
  const base = `- Plan\n${ai('- old')}\n- Steel\n${ai('- older')}\n- Paint`
  const theirs = `- Plan\n${ai('- new')}\n- Wood\n- Paint`
  // Only lines outside the markers in mine or theirs count as typed, so `- new` is marked again
  // and `- Eve` is not.
  const merged = (mine: string) => mergeNotes({ base, mine, theirs })
  const expected = (own: string) => `- Plan\n${ai('- new')}\n- Wood\n${own}\n- Paint`
  expect(merged(base.replace('- Steel', '- Eve\n- Steel'))).toBe(expected('- Eve'))
  expect(merged(base.replace(ai('- old'), '- old one'))).toBe(expected('- old one'))
})
