export const VIEWPORT_MARGIN_PX = 8
export const MENU_GAP_PX = 6
export const MENU_WIDTH_PX = 280
/** Assumed until the menu can be measured. */
export const MENU_ESTIMATED_HEIGHT_PX = 180

interface Size {
  width: number
  height: number
}

export interface ExitMenuPosition {
  top: number
  left: number
  placement: 'below' | 'above'
}

/** Where the Stop menu opens: in line with the right edge of `anchor`, the Stop button, and inside the window. */
export function computeExitMenuPosition(
  anchor: Pick<DOMRect, 'top' | 'right' | 'bottom'> | null,
  viewport: Size,
  menu: Size,
): ExitMenuPosition {
  const left = keepInside((anchor?.right ?? viewport.width) - menu.width, viewport.width - menu.width)
  if (!anchor) return { top: VIEWPORT_MARGIN_PX, left, placement: 'below' }

  const spaceBelow = viewport.height - anchor.bottom - MENU_GAP_PX
  const spaceAbove = anchor.top - MENU_GAP_PX
  const isBelow = spaceBelow >= menu.height + VIEWPORT_MARGIN_PX || spaceAbove <= spaceBelow
  const top = isBelow ? anchor.bottom + MENU_GAP_PX : spaceAbove - menu.height
  return { top: keepInside(top, viewport.height - menu.height), left, placement: isBelow ? 'below' : 'above' }
}

/** In a window that is too small the menu's start stays in sight, where its main action is. */
function keepInside(offset: number, room: number): number {
  return Math.max(VIEWPORT_MARGIN_PX, Math.min(offset, room - VIEWPORT_MARGIN_PX))
}
