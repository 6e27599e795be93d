/** Where the small windows go. Bounds are whole pixels of the desktop; an area is the part of a display that is free. */

import { clampIntoWorkArea } from '@main/window/placement'
import { captionHeightFor } from '@shared/captions/settings'
import { clamp } from '@shared/clamp'
import { centreOf, overlapArea, type Rectangle, type Size } from '@shared/geometry'

const FLOATING_SNAP_DISTANCE = 24
const FLOATING_EDGE_GAP = 12

/** One line of small text. */
export const CAPTION_WINDOW_MIN: Size = { width: 320, height: 48 }

const CAPTIONS_WIDTH = 960
const CAPTIONS_LINES = 3
const CAPTIONS_BOTTOM_GAP = 48
/** A stored place counts when this share of it is still on a display. */
const MOSTLY_VISIBLE = 0.6

/** Inside the area, at its start where it is too large. */
export function moveInto({ x, y, width, height }: Rectangle, area: Rectangle): Rectangle {
  return {
    x: Math.round(clamp(x, area.x, area.x + area.width - width)),
    y: Math.round(clamp(y, area.y, area.y + area.height - height)),
    width,
    height,
  }
}

/** Keeps the corner that is nearest to a corner of the area, so that a window at an edge grows away from it. */
export function resizeAnchored(bounds: Rectangle, { width, height }: Size, area: Rectangle): Rectangle {
  const [own, middle] = [centreOf(bounds), centreOf(area)]
  const x = own.x > middle.x ? bounds.x + bounds.width - width : bounds.x
  const y = own.y > middle.y ? bounds.y + bounds.height - height : bounds.y
  return moveInto({ x, y, width, height }, area)
}

export function snapToEdges(bounds: Rectangle, area: Rectangle): Rectangle {
  const snap = (at: number, length: number, start: number, room: number) => {
    if (at - start < FLOATING_SNAP_DISTANCE + FLOATING_EDGE_GAP) return start + FLOATING_EDGE_GAP
    return start + room - at - length < FLOATING_SNAP_DISTANCE + FLOATING_EDGE_GAP
      ? start + room - length - FLOATING_EDGE_GAP
      : at
  }
  return {
    ...bounds,
    x: Math.round(snap(bounds.x, bounds.width, area.x, area.width)),
    y: Math.round(snap(bounds.y, bounds.height, area.y, area.height)),
  }
}

/** At the top, a little from the edge. */
export function topRightOf({ width, height }: Size, area: Rectangle): Rectangle {
  return moveInto(
    { x: area.x + area.width - width - FLOATING_EDGE_GAP, y: area.y + FLOATING_EDGE_GAP, width, height },
    area,
  )
}

/** The stored place while its display is there, else low in the middle of `area`, where subtitles are. */
export function placeCaptions(
  stored: Rectangle | null,
  areas: Rectangle[],
  area: Rectangle,
  fontPx: number,
): Rectangle {
  if (stored) {
    const overlaps = areas.map((each) => overlapArea(stored, each))
    const most = Math.max(...overlaps)
    const home = areas[overlaps.indexOf(most)]
    if (home && most >= MOSTLY_VISIBLE * stored.width * stored.height) {
      return clampIntoWorkArea(stored, home)
    }
  }
  const width = Math.max(CAPTION_WINDOW_MIN.width, Math.min(CAPTIONS_WIDTH, Math.floor(area.width * 0.7)))
  const height = Math.min(captionHeightFor(CAPTIONS_LINES, fontPx), area.height)
  return {
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(Math.max(area.y, area.y + area.height - CAPTIONS_BOTTOM_GAP - height)),
    width,
    height: Math.round(height),
  }
}

/** The size that a window may take without leaving the area, while its top left corner stays. */
export function clampCaptionSize({ x, y, width, height }: Rectangle, area: Rectangle): Size {
  const smallest = CAPTION_WINDOW_MIN
  const room = {
    width: Math.max(smallest.width, area.x + area.width - x),
    height: Math.max(smallest.height, area.y + area.height - y),
  }
  return {
    width: Math.round(clamp(width || 0, smallest.width, room.width)),
    height: Math.round(clamp(height || 0, smallest.height, room.height)),
  }
}
