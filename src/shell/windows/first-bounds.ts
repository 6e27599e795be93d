/*
 * Keeps bounds that have a position, and centres a bare size over a visible parent or the primary
 * work area.
 */
import { centredIn, type Rectangle } from '@shared/geometry'
import type { ShellDisplays, WindowOptions } from '../api'

export function firstBounds({ bounds, parent }: WindowOptions, displays: ShellDisplays): Rectangle {
  if ('x' in bounds) return bounds
  return centredIn(bounds, parent?.isVisible() ? parent.getBounds() : displays.primary().workArea)
}
