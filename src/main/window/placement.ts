/** Where the main window opens: where it was, if that is still on a screen, else centred at its first size. */

import { clamp } from '@shared/clamp'
import { centredIn, overlapArea, type Rectangle, type Size } from '@shared/geometry'

export interface WindowState {
  /** The bounds when neither maximised nor full screen. */
  bounds: Rectangle
  isMaximized: boolean
  isFullScreen: boolean
}

export interface Placement extends WindowState {
  /** Whether the saved bounds were used. */
  restored: boolean
}

export const MAIN_WINDOW_MIN_SIZE: Size = { width: 640, height: 480 }
const SMALLEST_FIRST_SIZE: Size = { width: 960, height: 640 }
const LARGEST_FIRST_SIZE: Size = { width: 1440, height: 960 }
const FIRST_SIZE_SHARE = 0.9
const MOSTLY_VISIBLE_SHARE = 0.5

export function serializeWindowState({ bounds, isMaximized, isFullScreen }: WindowState): string {
  const { x, y, width, height } = bounds
  return JSON.stringify({ bounds: { x, y, width, height }, isMaximized, isFullScreen })
}

export function resolveWindowPlacement(
  saved: WindowState | null,
  workAreas: Rectangle[],
  primaryWorkArea: Rectangle,
): Placement {
  const flags = { isMaximized: saved?.isMaximized ?? false, isFullScreen: saved?.isFullScreen ?? false }
  const best = saved && bestWorkArea(saved.bounds, workAreas)
  return saved && best && best.share >= MOSTLY_VISIBLE_SHARE
    ? { bounds: clampIntoWorkArea(saved.bounds, best.workArea), ...flags, restored: true }
    : { bounds: firstBoundsIn(primaryWorkArea), ...flags, restored: false }
}

export function firstBoundsIn(workArea: Rectangle): Rectangle {
  return centredIn(firstWindowSize(workArea), workArea)
}

function firstWindowSize(workArea: Rectangle): Size {
  const side = (name: keyof Size) =>
    clamp(Math.round(workArea[name] * FIRST_SIZE_SHARE), SMALLEST_FIRST_SIZE[name], LARGEST_FIRST_SIZE[name])
  return { width: side('width'), height: side('height') }
}

/** The first work area that holds the largest share of the window. */
function bestWorkArea(bounds: Rectangle, workAreas: Rectangle[]): { workArea: Rectangle; share: number } | null {
  let best = null
  for (const workArea of workAreas) {
    const share = overlapArea(bounds, workArea) / (bounds.width * bounds.height)
    if (!best || share > best.share) best = { workArea, share }
  }
  return best
}

/** Smaller where the area is. */
export function clampIntoWorkArea(bounds: Rectangle, workArea: Rectangle): Rectangle {
  const width = Math.min(bounds.width, workArea.width)
  const height = Math.min(bounds.height, workArea.height)
  return {
    x: clamp(bounds.x, workArea.x, workArea.x + workArea.width - width),
    y: clamp(bounds.y, workArea.y, workArea.y + workArea.height - height),
    width,
    height,
  }
}
