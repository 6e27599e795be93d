/*
 * Checks the conversion from points to pixels on arrangements of displays with equal and mixed
 * scales, first for whole displays and then for an area within one.
 */
import { expect, test } from 'vitest'
import { areaInPixels } from './pixels'

const display = (x: number, y: number, width: number, height: number, pixelsPerPoint = 1) => ({
  bounds: { x, y, width, height },
  pixelsPerPoint,
})

// The area asked about is the second display, or the first if it is alone. In 'one beyond another'
// the second touches only the third, which has to be placed before it: 1280 * 1.5 + 1920 = 3840.
test.each([
  ['a laptop alone', [display(0, 0, 1706, 960, 1.5)], [0, 0, 2559, 1440]],
  ['two of one scale', [display(0, 0, 1280, 720, 2), display(1280, 90, 1280, 720, 2)], [2560, 180, 2560, 1440]],
  ['a finer one on the right', [display(0, 0, 2560, 1440), display(2560, 0, 2560, 1440, 1.5)], [2560, 0, 3840, 2160]],
  [
    'a finer one on the left',
    [display(0, 0, 1920, 1080), display(-1536, 100, 1536, 960, 1.25)],
    [-1920, 100, 1920, 1200],
  ],
  [
    'one that stands higher',
    [display(0, 0, 1280, 800, 1.5), display(1280, -280, 1920, 1080)],
    [1920, -280, 1920, 1080],
  ],
  [
    'one beyond another',
    [display(0, 0, 1280, 800, 1.5), display(3200, 0, 1920, 1080), display(1280, 0, 1920, 1080)],
    [3840, 0, 1920, 1080],
  ],
])('%s', (_, displays, [x, y, width, height]) => {
  expect(areaInPixels((displays[1] ?? displays[0] ?? expect.unreachable()).bounds, displays)) //
    .toEqual({ x, y, width, height })
})

test('a part of a display is counted from its corner', () => {
  const displays = [display(0, 0, 2560, 1440), display(2560, 0, 2560, 1440, 1.5)]
  // 100 points from the left edge at a scale of 1.5 are 150 pixels, and 2560 + 150 = 2710.
  expect(areaInPixels({ x: 2660, y: 10, width: 200, height: 100 }, displays)) //
    .toEqual({ x: 2710, y: 15, width: 300, height: 150 })
})
