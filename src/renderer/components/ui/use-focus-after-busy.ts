import { useLayoutEffect } from 'react'
import { isFocusLost } from './take-lost-focus'

/** A busy button is disabled, which drops its focus. It gets it back afterwards, unless the person has moved on. */
export function useFocusAfterBusy(isBusy: boolean): void {
  useLayoutEffect(() => {
    const button = isBusy && document.activeElement
    if (!(button instanceof HTMLElement) || !button.hasAttribute('data-loading')) return
    return () => {
      if (isFocusLost()) button.focus({ preventScroll: true })
    }
  }, [isBusy])
}
