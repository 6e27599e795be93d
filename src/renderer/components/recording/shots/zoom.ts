import type { Point, Size } from '@shared/geometry'

/** How the viewer shows a picture: scaled about its top left corner, then moved, in pixels of the fitted picture. */
export interface View extends Point {
  /** 1 fits the picture into the stage. */
  scale: number
}

export const FIT_VIEW: View = { scale: 1, x: 0, y: 0 }
export const ZOOM_STEP = 1.4
const MAX_SCALE = 8

/** The point of the picture under `point` stays there. */
export function zoomAbout(view: View, factor: number, point: Point, box: Size): View {
  const scale = Math.min(MAX_SCALE, Math.max(1, view.scale * factor))
  const ratio = scale / view.scale
  return clampView({ scale, x: point.x - (point.x - view.x) * ratio, y: point.y - (point.y - view.y) * ratio }, box)
}

/** The picture never leaves the edges of its box. */
export function clampView({ scale, x, y }: View, { width, height }: Size): View {
  if (scale <= 1) return FIT_VIEW
  const within = (value: number, size: number) => Math.min(0, Math.max(size * (1 - scale), value))
  return { scale, x: within(x, width), y: within(y, height) }
}
