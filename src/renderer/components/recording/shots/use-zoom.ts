/*
 * Keeps the scale and offset of a picture and changes them by buttons, drag and pinch. The pointer
 * handlers remember where each pressed pointer is: two of them pinch, one alone drags. The limits
 * come from the functions in zoom, which get the measured size of the stage each time.
 */
import type { Point } from '@shared/geometry'
import { type PointerEvent, useRef, useState } from 'react'
import { clampView, FIT_VIEW, type View, ZOOM_STEP, zoomAbout } from './zoom'

interface Pinch {
  distance: number
  /**
   * The view when the pinch began. Each move is worked out from it, so rounding does not add up.
   */
  view: View
}

/** Zooms and moves a picture by pinch, drag and key. `stage` is the element with the fitted picture's size. */
export function useZoom() {
  const stage = useRef<HTMLDivElement>(null)
  const [view, setView] = useState(FIT_VIEW)
  const pointers = useRef(new Map<number, Point>())
  const pinch = useRef<Pinch | null>(null)

  function boxOf() {
    // Before the stage is mounted there is nothing to measure, and a box of 1 by 1 stands in.
    const { clientWidth: width = 1, clientHeight: height = 1 } = stage.current ?? {}
    return { width, height }
  }

  function zoom(factor: number) {
    const box = boxOf()
    // Buttons and keys zoom about the middle of the stage. The updater form lets quick presses
    // build on one another.
    setView((view) => zoomAbout(view, factor, { x: box.width / 2, y: box.height / 2 }, box))
  }

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    // Moves keep arriving when the pointer leaves the stage, and so does its release.
    event.currentTarget.setPointerCapture(event.pointerId)
    pointers.current.set(event.pointerId, { x: event.clientX, y: event.clientY })
    const pair = twoOf(pointers.current)
    // At least 1, as the distance is divided by later.
    pinch.current = pair && { distance: Math.max(1, distance(pair)), view }
  }

  function onPointerMove(event: PointerEvent) {
    const before = pointers.current.get(event.pointerId)
    // A pointer that is not pressed, such as a hovering mouse, changes nothing.
    if (!before) return
    const now = { x: event.clientX, y: event.clientY }
    pointers.current.set(event.pointerId, now)
    const pair = twoOf(pointers.current)
    if (pair && pinch.current) {
      const { left = 0, top = 0 } = stage.current?.getBoundingClientRect() ?? {}
      const [a, b] = pair
      // Measured from the corner of the stage, as the offsets of the view are.
      const middle = { x: (a.x + b.x) / 2 - left, y: (a.y + b.y) / 2 - top }
      // Fingers that were 100 apart and are now 150 give 1.5 times the scale at the start of the
      // pinch.
      setView(zoomAbout(pinch.current.view, distance(pair) / pinch.current.distance, middle, boxOf()))
    } else if (view.scale > 1) {
      const [dx, dy] = [now.x - before.x, now.y - before.y]
      setView((view) => clampView({ ...view, x: view.x + dx, y: view.y + dy }, boxOf()))
    }
  }

  function onPointerUp(event: PointerEvent) {
    pointers.current.delete(event.pointerId)
    // Lifting a finger ends the pinch. The one that is left goes on as a drag from its last place.
    pinch.current = null
  }

  return {
    stage,
    view,
    zoomIn: () => zoom(ZOOM_STEP),
    zoomOut: () => zoom(1 / ZOOM_STEP),
    resetZoom: () => setView(FIT_VIEW),
    handlers: { onPointerDown, onPointerMove, onPointerUp, onPointerCancel: onPointerUp },
  }
}

function twoOf(pointers: ReadonlyMap<number, Point>): [Point, Point] | null {
  // Takes the two pointers pressed first; with fewer, b is undefined and there is no pair.
  const [a, b] = pointers.values()
  return a && b ? [a, b] : null
}

function distance([a, b]: [Point, Point]): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}
