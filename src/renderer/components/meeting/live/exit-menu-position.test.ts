/*
 * Checks that the Stop menu follows its button and keeps to the window's margins, even where the
 * window is smaller than the menu.
 */
import { expect, test } from 'vitest'
import { computeExitMenuPosition } from './exit-menu-position'

const WINDOW = { width: 1400, height: 900 }
const STOP = { top: 48, bottom: 84, right: 1260 }

test.each([
  ['under Stop', STOP, WINDOW, [90, 980, 'below']],
  ['without a button', null, WINDOW, [8, 1112, 'below']],
  ['at the foot of the window', { ...STOP, top: 850, bottom: 886 }, WINDOW, [664, 980, 'above']],
  ['at the left edge', { ...STOP, right: 90 }, WINDOW, [90, 8, 'below']],
  ['at the right edge', { ...STOP, right: 1400 }, WINDOW, [90, 1112, 'below']],
  ['in a tiny window', STOP, { width: 200, height: 100 }, [8, 8, 'above']],
])('the Stop menu %s', (_, anchor, viewport, [top, left, placement]) => {
  // Under Stop, 84 + 6 gives top 90 and 1260 - 280 gives left 980. At the foot, 850 - 6 - 180
  // gives top 664.
  expect(computeExitMenuPosition(anchor, viewport, { width: 280, height: 180 })).toEqual({ top, left, placement })
})
