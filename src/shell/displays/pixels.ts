import { overlapArea, type Rectangle } from '@shared/geometry'

/** A display whose bounds are in points. */
export interface ScaledDisplay {
  bounds: Rectangle
  pixelsPerPoint: number
}

interface PlacedDisplay extends ScaledDisplay {
  /** In pixels. */
  origin: { x: number; y: number }
}

/**
 * From points to pixels, where each display has a scale of its own, as on Windows. Displays that touch in pixels also
 * touch in points, so a display cannot be placed without its neighbours.
 */
export function areaInPixels(area: Rectangle, displays: ScaledDisplay[]): Rectangle {
  const placed = placeDisplays(displays)
  const overlaps = placed.map(({ bounds }) => overlapArea(area, bounds))
  const display = placed[overlaps.indexOf(Math.max(...overlaps))]
  if (!display) return area
  const { bounds, origin, pixelsPerPoint: scale } = display
  return {
    x: Math.round(origin.x + (area.x - bounds.x) * scale),
    y: Math.round(origin.y + (area.y - bounds.y) * scale),
    width: Math.round(area.width * scale),
    height: Math.round(area.height * scale),
  }
}

/** Starts with the primary display, which comes first and lies at 0,0. */
function placeDisplays(displays: ScaledDisplay[]): PlacedDisplay[] {
  const placed: PlacedDisplay[] = []
  let waiting = displays
  while (waiting.length > 0) {
    const next =
      waiting.find((each) => placed.some((neighbour) => isTouching(each.bounds, neighbour.bounds))) ?? waiting[0]
    if (!next) break
    const neighbour = placed.find(({ bounds }) => isTouching(next.bounds, bounds))
    placed.push({ ...next, origin: neighbour ? originBeside(next, neighbour) : scaledOrigin(next) })
    waiting = waiting.filter((each) => each !== next)
  }
  return placed
}

function scaledOrigin({ bounds, pixelsPerPoint }: ScaledDisplay) {
  return { x: bounds.x * pixelsPerPoint, y: bounds.y * pixelsPerPoint }
}

/** Bounds are rounded, so there may be a gap of a point. */
function isTouching(a: Rectangle, b: Rectangle): boolean {
  return overlapArea({ x: a.x - 1, y: a.y - 1, width: a.width + 2, height: a.height + 2 }, b) > 2
}

function originBeside(display: ScaledDisplay, neighbour: PlacedDisplay) {
  const along = (start: 'x' | 'y', length: 'width' | 'height') => {
    const [own, other] = [display.bounds, neighbour.bounds]
    const from = neighbour.origin[start]
    if (own[start] >= other[start] + other[length] - 1) return from + other[length] * neighbour.pixelsPerPoint
    if (own[start] + own[length] <= other[start] + 1) return from - own[length] * display.pixelsPerPoint
    const shift = own[start] - other[start]
    return from + shift * (shift > 0 ? neighbour : display).pixelsPerPoint
  }
  return { x: along('x', 'width'), y: along('y', 'height') }
}
