import type { Cancellable } from './api'

/** Announces something that a listener may refuse, and returns whether none did. */
export function isAllowed(announce: (event: Cancellable) => void): boolean {
  let allowed = true
  announce({
    preventDefault() {
      allowed = false
    },
  })
  return allowed
}
