/*
 * Checks the tile comparison and the screenshot decisions on painted pictures. `watch` feeds a
 * detector one frame a second and marks each capture, as the detector needs for its next
 * comparison; `shots` keeps the seconds at which captures came.
 */
import type { ChangeFrame } from '@shared/recordings/screen-session'
import { expect, test } from 'vitest'
import { AutoShotDetector, type ShotDecision } from './auto-shot-detector'
import { GRID_COLS, movedTiles, spreadMask, strongTiles, TILE_COUNT } from './tiles'

/**
 * On the grid of 16 by 9 this makes tiles of 4 by 4 pixels, so the corner patch in the first test
 * fills exactly tile 0.
 */
const [WIDTH, HEIGHT] = [64, 36]

function paint(lumaAt: (x: number, y: number) => number): ChangeFrame {
  const data = Uint8Array.from({ length: WIDTH * HEIGHT }, (_, at) => lumaAt(at % WIDTH, Math.floor(at / WIDTH)))
  return { data, width: WIDTH, height: HEIGHT }
}

/** Text-like, and another one for each seed. */
const texture = (seed: number) => (x: number, y: number) => 100 + ((x * 7 + y * 13 + x * y * seed) % 60)
const slide = (seed: number) => paint(texture(seed))
const flagged = (flags: readonly boolean[]) => flags.flatMap((isFlagged, tile) => (isFlagged ? [tile] : []))

test.each<{ name: string; after: ChangeFrame; moved: number[] }>([
  { name: 'a patch in the corner', after: paint((x, y) => (x < 4 && y < 4 ? 0 : texture(1)(x, y))), moved: [0] },
  { name: 'a slightly brighter screen', after: paint((x, y) => texture(1)(x, y) + 3), moved: [] },
])('$name moves the tiles $moved', ({ after, moved }) => {
  expect(flagged(movedTiles(slide(1), after))).toEqual(moved)
})

test('a page nudged by a pixel has moved, but holds nothing new', () => {
  // Compared with `dx` 1, the pixels line up again and the difference is 0, except at the right
  // edge, where the position is clamped.
  const nudged = paint((x, y) => texture(1)(Math.max(0, x - 1), y))
  expect(flagged(movedTiles(slide(1), nudged)).length).toBeGreaterThan(TILE_COUNT / 2)
  // What has come in at the sides is new.
  const isAtSide = (tile: number) => [0, GRID_COLS - 1].includes(tile % GRID_COLS)
  expect(flagged(strongTiles(slide(1), nudged, (tile) => !isAtSide(tile)))).toEqual([])
})

test('a mask spreads to its neighbours and not around the edge', () => {
  const corner = Array.from({ length: TILE_COUNT }, (_, tile) => tile === GRID_COLS - 1)
  // Tile 15 ends the first row. Tile 16 follows it in number but starts the second row, so it must
  // stay unflagged.
  expect(flagged(spreadMask(corner, 1))).toEqual([14, 15, 30, 31])
  expect(flagged(spreadMask(corner, 0))).toEqual([15])
})

/** One frame a second. Every `capture` is taken. */
function watch(frames: ChangeFrame[]): ShotDecision[] {
  const detector = new AutoShotDetector()
  return frames.map((frame, second) => {
    const decision = detector.push(frame, second * 1000)
    if (decision === 'capture') detector.markShot(frame, second * 1000)
    return decision
  })
}

const repeat = (count: number, frame: (index: number) => ChangeFrame) =>
  Array.from({ length: count }, (_, i) => frame(i))
const shots = (frames: ChangeFrame[]) => watch(frames).flatMap((each, second) => (each === 'capture' ? [second] : []))

// The first frame is captured at 0, as there is no earlier shot. A new slide at 8 is still
// `moving` and is taken at 9. Flicked pages move in samples 1 to 8, so their tiles count as video
// until fewer than four of the last eight samples moved: at 12 there are four, at 13 three. The
// pointer touches far fewer than the eight tiles needed. The camera's tiles are masked as video,
// so they do not hold back the slide that changes at 12.
test.each([
  ['each slide once, when it has come to rest', [...repeat(8, () => slide(1)), ...repeat(8, () => slide(2))], [0, 9]],
  [
    'not while pages are flicked through',
    [slide(1), ...repeat(8, (i) => slide(i + 2)), ...repeat(9, () => slide(9))],
    [0, 13],
  ],
  ['not for a pointer', repeat(12, (i) => paint((x, y) => (x === i * 3 && y === 5 ? 255 : texture(1)(x, y)))), [0]],
  [
    'a new slide also beside the speaker’s camera',
    repeat(24, (i) => paint((x, y) => texture(x > 48 && y > 24 ? i : i < 12 ? 1 : 2)(x, y))),
    [0, 13],
  ],
])('screenshots are taken: %s', (_name, frames, expected) => {
  expect(shots(frames)).toEqual(expected)
})
