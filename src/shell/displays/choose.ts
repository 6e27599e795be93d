/*
 * Answers questions about displays from a list that is fetched anew for each question, so a change
 * of displays needs no new object. Choosing a display comes down to giving each a score and taking
 * the highest.
 */
import type { Listenable } from '@shared/events'
import { centreOf, overlapArea, type Point, type Rectangle } from '@shared/geometry'
import type { Display, ShellDisplays } from '../api'

/** The primary display comes first. */
export type DisplayList = [Display, ...Display[]]

/** Stands in where there is no screen to ask. */
export const MADE_UP_DISPLAY: Display = {
  id: 'made-up',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1080 },
}

export function chooseAmongDisplays(
  list: () => DisplayList,
  changes: Listenable<{ changed: [] }>,
  toPixels = (bounds: Rectangle) => bounds,
): ShellDisplays {
  const nearest = (point: Point) => best(list(), (display) => -distance(point, display.bounds))
  return {
    // A copy, so that a caller who sorts or empties it leaves the list intact.
    all: () => [...list()],
    primary: () => list()[0],
    nearest,
    toPixels,
    on: (name, listener) => changes.on(name, listener),
    once: (name, listener) => changes.once(name, listener),
    matching(bounds) {
      const display = best(list(), (each) => overlapArea(bounds, each.bounds))
      // An area that lies off every display has no overlap to compare, so its centre decides.
      return overlapArea(bounds, display.bounds) > 0 ? display : nearest(centreOf(bounds))
    },
  }
}

function best(displays: DisplayList, score: (display: Display) => number): Display {
  // Only a higher score wins, so in a tie the earlier display stays, which favours the primary
  // one.
  return displays.reduce((winner, display) => (score(display) > score(winner) ? display : winner))
}

/**
 * Zero inside the area. The last column is x + width - 1, so for a width of 1920 from 0 the point
 * 1920 is already 1 away.
 */
function distance({ x, y }: Point, area: Rectangle): number {
  return Math.hypot(
    Math.max(area.x - x, 0, x - (area.x + area.width - 1)),
    Math.max(area.y - y, 0, y - (area.y + area.height - 1)),
  )
}
