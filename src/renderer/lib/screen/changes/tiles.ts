/** Compares two small grey pictures tile by tile, for the automatic screenshots. */

import type { ChangeFrame } from '@shared/recordings/screen-session'

export const GRID_COLS = 16
const GRID_ROWS = 9
export const TILE_COUNT = GRID_COLS * GRID_ROWS

/** From a brightness change of this much on, a tile has changed, whatever its texture does. */
const STRONG_LUMA = 24
/** A screen is read back without noise. What is left below this is scaling. */
const STRONG_DIFF = 3
/** In pixels of the small picture: a nudge of the page is no change. */
const SHIFT_TOLERANCE = 1

interface TileOptions {
  strongLuma: number
  strongDiff: number
  shiftTolerance: number
}

const DEFAULTS: TileOptions = { strongLuma: STRONG_LUMA, strongDiff: STRONG_DIFF, shiftTolerance: SHIFT_TOLERANCE }

/** One for each tile, row by row. */
type TileFlags = readonly boolean[]

/**
 * The mean difference between a tile and the same place of `b`, moved by `dx` and `dy`. An even change of brightness
 * counts as none up to `strongLuma`, and as infinite beyond it.
 */
function tileDiff(a: ChangeFrame, b: ChangeFrame, tile: number, dx: number, dy: number, strongLuma: number) {
  const { left, right, top, bottom } = tileEdges(a, tile)
  const area = (right - left) * (bottom - top)
  if (area === 0) return 0
  const lumaOfB = (x: number, y: number) => b.data[clamp(y + dy, b.height) * b.width + clamp(x + dx, b.width)] ?? 0

  let offset = 0
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) offset += (a.data[y * a.width + x] ?? 0) - lumaOfB(x, y)
  }
  offset /= area
  if (Math.abs(offset) > strongLuma) return Number.POSITIVE_INFINITY

  let difference = 0
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) difference += Math.abs((a.data[y * a.width + x] ?? 0) - lumaOfB(x, y) - offset)
  }
  return difference / area
}

/** The tiles that differ whichever way `b` is nudged. */
export function strongTiles(
  a: ChangeFrame,
  b: ChangeFrame,
  includes: (tile: number) => boolean = () => true,
  { strongLuma, strongDiff, shiftTolerance }: TileOptions = DEFAULTS,
): boolean[] {
  function isStrong(tile: number): boolean {
    if (tileDiff(a, b, tile, 0, 0, strongLuma) <= strongDiff) return false
    for (let dy = -shiftTolerance; dy <= shiftTolerance; dy++) {
      for (let dx = -shiftTolerance; dx <= shiftTolerance; dx++) {
        if (tileDiff(a, b, tile, dx, dy, strongLuma) <= strongDiff) return false
      }
    }
    return true
  }
  return Array.from({ length: TILE_COUNT }, (_, tile) => includes(tile) && isStrong(tile))
}

/** The tiles whose pixels moved at all, a nudge included. */
export function movedTiles(a: ChangeFrame, b: ChangeFrame): boolean[] {
  return strongTiles(a, b, undefined, { ...DEFAULTS, shiftTolerance: 0 })
}

/** Flags also the tiles within `spread` columns and rows of a flagged one. */
export function spreadMask(flags: TileFlags, spread: number): boolean[] {
  if (spread <= 0) return [...flags]
  return flags.map((_, tile) => {
    const [column, row] = [tile % GRID_COLS, Math.floor(tile / GRID_COLS)]
    return flags.some((isFlagged, other) => {
      const columns = Math.abs((other % GRID_COLS) - column)
      const rows = Math.abs(Math.floor(other / GRID_COLS) - row)
      return isFlagged && columns <= spread && rows <= spread
    })
  })
}

/** Also for a size that the grid does not divide evenly. */
function tileEdges({ width, height }: ChangeFrame, tile: number) {
  const column = tile % GRID_COLS
  const row = Math.floor(tile / GRID_COLS)
  return {
    left: Math.round((column * width) / GRID_COLS),
    right: Math.round(((column + 1) * width) / GRID_COLS),
    top: Math.round((row * height) / GRID_ROWS),
    bottom: Math.round(((row + 1) * height) / GRID_ROWS),
  }
}

function clamp(position: number, size: number): number {
  return Math.min(size - 1, Math.max(0, position))
}
