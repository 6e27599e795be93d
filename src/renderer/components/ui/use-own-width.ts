import { type RefCallback, useCallback, useState } from 'react'

/** The width of the element that gets the ref; 0 until there is one. */
export function useOwnWidth(): { width: number; ref: RefCallback<HTMLElement> } {
  const [width, setWidth] = useState(0)
  const ref = useCallback((element: HTMLElement) => {
    setWidth(element.clientWidth)
    const observer = new ResizeObserver(() => setWidth(element.clientWidth))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return { width, ref }
}
