/*
 * Checks that a window state survives being saved and read, that unusable text counts as no state,
 * and where a window opens on given screens. The screens are plain rectangles, so no real window
 * is needed.
 */
import { describe, expect, test } from 'vitest'
import { resolveWindowPlacement, serializeWindowState } from './placement'
import { parseWindowState } from './restore-placement'

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })
const LEFT = box(0, 30, 1920, 1050)
const RIGHT = box(1920, 0, 1280, 720)

describe('a saved state', () => {
  test('survives the round trip', () => {
    const state = { bounds: box(10, 20, 1200, 800), isMaximized: true, isFullScreen: false }
    expect(parseWindowState(serializeWindowState(state))).toEqual(state)
  })

  // `1e999` is valid JSON but is read as Infinity, and a width of 0.4 is a number above zero but
  // less than one pixel.
  test.each([
    null,
    '',
    '{not json',
    '42',
    '{"bounds":null}',
    '{"bounds":{"x":0,"y":0,"width":"wide","height":600}}',
    '{"bounds":{"x":0,"y":0,"width":0.4,"height":600}}',
    '{"bounds":{"x":1e999,"y":0,"width":800,"height":600}}',
  ])('%s counts as none', (text) => {
    expect(parseWindowState(text)).toBeNull()
  })
})

// The laptop gets nine tenths of its area: 1536 by 816 gives 1382 by 734, centred at 77, 41. On
// the small screen centring would put the top at 4, so it is held at 24.
test.each([
  { name: 'a large screen', area: box(0, 0, 2560, 1400), bounds: box(560, 220, 1440, 960) },
  { name: 'a laptop', area: box(0, 0, 1536, 816), bounds: box(77, 41, 1382, 734) },
  {
    name: 'a screen too small for it, its title bar in reach',
    area: box(0, 24, 1024, 600),
    bounds: box(32, 24, 960, 640),
  },
])('the first window on $name', ({ area, bounds }) => {
  expect(resolveWindowPlacement(null, [area], area)).toMatchObject({ bounds, restored: false })
})

// At x 1420, 500 of the 1000 pixels lie on each screen; the first wins, and the window moves left
// to 920 to fit.
test.each([
  { name: 'stays where it was', saved: box(2000, 10, 1000, 700), bounds: box(2000, 10, 1000, 700) },
  { name: 'is pulled in over an edge', saved: box(-200, 0, 1000, 700), bounds: box(0, 30, 1000, 700) },
  { name: 'shrinks to its screen', saved: box(1920, 0, 1400, 900), bounds: RIGHT },
  { name: 'goes to the first of two equal screens', saved: box(1420, 30, 1000, 600), bounds: box(920, 30, 1000, 600) },
  { name: 'comes back from a screen that is gone', saved: box(5000, 0, 1000, 700), bounds: box(240, 83, 1440, 945) },
])('a saved window $name', ({ saved, bounds }) => {
  const state = { bounds: saved, isMaximized: true, isFullScreen: false }
  expect(resolveWindowPlacement(state, [LEFT, RIGHT], LEFT)).toMatchObject({ bounds, isMaximized: true })
})
