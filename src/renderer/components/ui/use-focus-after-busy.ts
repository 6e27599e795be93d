import { useLayoutEffect } from 'react'
import { isFocusLost } from './take-lost-focus'

/**
 * A busy button is disabled, often with the fields of its form, which drops the focus. What had it gets it back
 * afterwards, unless the person has moved on.
 */
export function useFocusAfterBusy(isBusy: boolean): void {
  useLayoutEffect(() => {
    const held = isBusy && document.activeElement
    if (!(held instanceof HTMLElement) || !held.matches('[data-loading], :disabled')) return
    return () => {
      if (isFocusLost()) held.focus({ preventScroll: true })
    }
  }, [isBusy])
}
