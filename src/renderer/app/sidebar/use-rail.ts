import { createContext, useState, useSyncExternalStore } from 'react'
import { useLocation } from 'react-router'

const NARROW_WINDOW = matchMedia('(width < 960px)')

/** Whether the sidebar is a column of icons. Styles use the `rail:` variant. */
export const RailContext = createContext(false)

function onWidthChange(listener: () => void) {
  NARROW_WINDOW.addEventListener('change', listener)
  return () => NARROW_WINDOW.removeEventListener('change', listener)
}

/** In a narrow window the sidebar gives its width to the page. The person can widen it, until they go somewhere. */
export function useRail() {
  const isNarrow = useSyncExternalStore(onWidthChange, () => NARROW_WINDOW.matches)
  const location = useLocation()
  const [widenedAt, setWidenedAt] = useState<typeof location | null>(null)
  const isRail = isNarrow && widenedAt !== location
  return { isNarrow, isRail, toggle: () => setWidenedAt(isRail ? location : null) }
}
