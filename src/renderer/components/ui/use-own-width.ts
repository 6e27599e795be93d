import { type RefCallback, useCallback, useState } from 'react'

/**
 * The width of the element that gets the ref; 0 until there is one. A page that only looks whether it is wide enough for
 * something names these widths, smallest first, and gets the last one reached: it then draws anew only when that changes.
 */
export function useOwnWidth(steps?: readonly number[]): { width: number; ref: RefCallback<HTMLElement> } {
  const [width, setWidth] = useState(0)
  const ref = useCallback(
    (element: HTMLElement) => {
      const measure = () => {
        const all = element.clientWidth
        setWidth(steps ? (steps.findLast((step) => all >= step) ?? 0) : all)
      }
      measure()
      const observer = new ResizeObserver(measure)
      observer.observe(element)
      return () => observer.disconnect()
    },
    [steps],
  )
  return { width, ref }
}
