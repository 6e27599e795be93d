import { isFocusLost } from '@renderer/components/ui/take-lost-focus'
import { focusPage } from '@renderer/lib/navigation/page-focus'
import { useEffect } from 'react'

/** For a page that takes the place of the control that had the focus. */
export function useFocusOnArrival(): void {
  useEffect(() => {
    if (isFocusLost()) focusPage()
  }, [])
}

/** For something that goes away with the button that was pressed in it: the page gets the focus. */
export function useFocusAfter(): void {
  useEffect(
    () => () => {
      requestAnimationFrame(() => isFocusLost() && focusPage())
    },
    [],
  )
}
