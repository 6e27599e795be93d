import { expect, test } from 'vitest'
import { tidyLiveTail, tidyLiveText } from './tidy-text'

test.each([
  ['the, plan is is good', 'the plan is good'],
  ['I, I think , , so,yes', 'I think, so, yes'],
  ['je je.', 'je.'],
  ['  left  as it was, 1,000 ', '  left  as it was, 1,000 '],
  ['We go. Go now', 'We go. Go now'],
  ['call 5 5 5', 'call 5 5 5'],
  ['nous nous voyons', 'nous nous voyons'],
  ['अलग अलग कमरे', 'अलग अलग कमरे'],
])('%j is shown as %j', (text, tidied) => {
  expect(tidyLiveText(text)).toBe(tidied)
})

test.each([
  ['alors je', 'je pense', 'pense'],
  ['alors je', 'je', ''],
  ['nous', 'nous sommes', 'nous sommes'],
  ['', 'je je', 'je'],
  ['the plan', 'works', 'works'],
])('after %j the tail %j is shown as %j', (text, tail, shown) => {
  expect(tidyLiveTail(text, tail)).toBe(shown)
})
