import { isFocusLost } from './take-lost-focus'

const TAB_STOPS = 'a[href], button:enabled:not([tabindex="-1"]), [tabindex="0"]'

/**
 * A `ref` for a region whose controls replace each other. When the one that has the keyboard's focus is removed, the
 * nearest one that is left takes the focus.
 */
export function keepFocusInside(region: HTMLElement | null): (() => void) | undefined {
  if (!region) return
  /** The focused control, then its ancestors. */
  let path: HTMLElement[] = []

  function remember(event: FocusEvent) {
    path = event.composedPath().filter((step) => step instanceof HTMLElement)
    if (!path[0]?.matches(':focus-visible')) path = []
  }

  const observer = new MutationObserver(() => {
    if (path[0]?.isConnected !== false || !isFocusLost()) return
    const nearest = path.find((ancestor) => region.contains(ancestor) && ancestor.querySelector(TAB_STOPS))
    nearest?.querySelector<HTMLElement>(TAB_STOPS)?.focus({ preventScroll: true })
  })
  observer.observe(region, { childList: true, subtree: true })
  region.addEventListener('focusin', remember)
  return () => {
    observer.disconnect()
    region.removeEventListener('focusin', remember)
  }
}
