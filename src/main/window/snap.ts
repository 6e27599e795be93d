import type { SnapPosition } from '@bridge/namespaces/window'
import { getShell } from '@main/shell'
import { centreOf, type Rectangle } from '@shared/geometry'
import type { ShellWindow } from '@shell/api'
import { MAIN_WINDOW_MIN_SIZE } from './placement'

/** Which of how many columns of the work area. */
const COLUMNS: Record<Exclude<SnapPosition, 'restore'>, { index: number; count: number }> = {
  'left-half': { index: 0, count: 2 },
  'right-half': { index: 1, count: 2 },
  'left-third': { index: 0, count: 3 },
  'right-third': { index: 2, count: 3 },
  full: { index: 0, count: 1 },
}

/** From before the first snap of a chain. */
let previousBounds: Rectangle | null = null

export function snapWindow(window: ShellWindow, position: SnapPosition): void {
  if (position === 'restore') {
    if (previousBounds) window.setBounds(previousBounds)
    previousBounds = null
    return
  }
  const { index, count } = COLUMNS[position]
  const { x, y, width, height } = getShell().displays.nearest(centreOf(window.getBounds())).workArea
  previousBounds ??= window.getNormalBounds()
  // A column can be narrower than the window may be; the window then grows towards the middle of the screen.
  const snappedWidth = Math.max(Math.floor(width / count), MAIN_WINDOW_MIN_SIZE.width)
  const offset = Math.max(0, Math.min(Math.floor((width * index) / count), width - snappedWidth))
  window.setBounds({ x: x + offset, y, width: snappedWidth, height })
}
