import type { Point, Rectangle, Size } from '@shared/geometry'
import type { Edge } from '../injected/protocol'

const SMALLEST: Size = { width: 120, height: 40 }

export interface Drag {
  bounds: Rectangle
  pointer: Point
  /** Without one the window moves. */
  edge?: Edge
}

/** Where a drag that began like this has brought the window. The edges that are not held stay where they are. */
export function draggedBounds({ bounds, pointer: from, edge }: Drag, to: Point, minimum = SMALLEST): Rectangle {
  const right = Math.round(to.x - from.x)
  const down = Math.round(to.y - from.y)
  if (!edge) return { ...bounds, x: bounds.x + right, y: bounds.y + down }

  const growth = (start: string, end: string, moved: number) =>
    edge.includes(end) ? moved : edge.includes(start) ? -moved : 0
  const width = Math.max(minimum.width, bounds.width + growth('w', 'e', right))
  const height = Math.max(minimum.height, bounds.height + growth('n', 's', down))
  return {
    x: edge.includes('w') ? bounds.x + bounds.width - width : bounds.x,
    y: edge.includes('n') ? bounds.y + bounds.height - height : bounds.y,
    width,
    height,
  }
}

/** A maximised window that is pulled away gets its normal size, with the same part of its title bar under the pointer. */
export function pulledLoose(maximized: Rectangle, { width, height }: Size, pointer: Point): Rectangle {
  const share = (pointer.x - maximized.x) / maximized.width
  return { x: Math.round(pointer.x - share * width), y: maximized.y, width, height }
}
