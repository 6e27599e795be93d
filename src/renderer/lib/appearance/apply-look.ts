import { isLook, type Look } from './looks'
import { withoutTransitions } from './without-transitions'

export const LOOK_ATTRIBUTE = 'data-look'

/** A crossfade makes its change a frame later. Until then this is the look that it will put on. */
let arrivingLook: Look | undefined

export function currentLook(): Look | null {
  const look = document.documentElement.getAttribute(LOOK_ATTRIBUTE)
  return isLook(look) ? look : null
}

/** Paints the window in a look, or with null takes the look away. Only a change between two looks can crossfade. */
export function applyLook(look: Look | null, animate = false): void {
  arrivingLook = undefined
  const current = currentLook()
  if (look === current) return
  if (animate && look && current && !prefersReducedMotion()) crossfadeTo(look)
  else mark(look)
}

function crossfadeTo(look: Look): void {
  try {
    arrivingLook = look
    const transition = document.startViewTransition(() => {
      if (arrivingLook) mark(arrivingLook)
    })
    // A hidden window or a newer crossfade skips this one; the change is made all the same.
    transition.ready.catch(() => {})
  } catch {
    mark(look)
  }
}

function mark(look: Look | null): void {
  withoutTransitions(() => {
    if (look) document.documentElement.setAttribute(LOOK_ATTRIBUTE, look)
    else document.documentElement.removeAttribute(LOOK_ATTRIBUTE)
  })
}

function prefersReducedMotion(): boolean {
  return window.matchMedia('(prefers-reduced-motion: reduce)').matches
}
