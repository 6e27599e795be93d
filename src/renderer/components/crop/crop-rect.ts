/** All in pixels of the picture, not of the screen. */
import { clamp } from '@shared/clamp'
import type { Point, Rectangle, Size } from '@shared/geometry'

/** The edges that a handle moves, by their compass points. */
export const HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
type Handle = (typeof HANDLES)[number]
export type DragMode = 'none' | 'create' | 'move' | Handle

export const MIN_CROP_SIZE = 20

/** The rectangle after a drag that began with `start` at the point `from`. */
export function dragCrop(mode: DragMode, start: Rectangle, from: Point, to: Point, image: Size): Rectangle {
  // These three modes have to be dealt with before the letters are tested below: 'none', 'create'
  // and 'move' contain an "e" too, and would move the right edge.
  if (mode === 'none') return start
  if (mode === 'create') return span(from, to, image)
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  if (mode === 'move') {
    return {
      ...start,
      x: clamp(start.x + dx, 0, image.width - start.width),
      y: clamp(start.y + dy, 0, image.height - start.height),
    }
  }

  // In a picture smaller than the minimum, the whole side is the minimum; otherwise the limits
  // below would cross.
  const minWidth = Math.min(MIN_CROP_SIZE, image.width)
  const minHeight = Math.min(MIN_CROP_SIZE, image.height)
  let [left, top, right, bottom] = [start.x, start.y, start.x + start.width, start.y + start.height]
  // A corner has two letters and so passes two of these tests. The opposite edge stays and sets
  // the limit.
  if (mode.includes('w')) left = clamp(left + dx, 0, right - minWidth)
  if (mode.includes('e')) right = clamp(right + dx, left + minWidth, image.width)
  if (mode.includes('n')) top = clamp(top + dy, 0, bottom - minHeight)
  if (mode.includes('s')) bottom = clamp(bottom + dy, top + minHeight, image.height)
  return { x: left, y: top, width: right - left, height: bottom - top }
}

export function isInside({ x, y, width, height }: Rectangle, point: Point): boolean {
  return point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height
}

/**
 * Sorting lets a drag go in any direction. There is no minimum size here, since a new frame starts
 * from nothing; the cropper checks it on release.
 */
function span(from: Point, to: Point, image: Size): Rectangle {
  const [x1, x2] = [from.x, to.x].map((x) => clamp(x, 0, image.width)).sort((a, b) => a - b) as [number, number]
  const [y1, y2] = [from.y, to.y].map((y) => clamp(y, 0, image.height)).sort((a, b) => a - b) as [number, number]
  return { x: x1, y: y1, width: x2 - x1, height: y2 - y1 }
}
