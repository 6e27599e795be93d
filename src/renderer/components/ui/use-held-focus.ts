import { type FocusEvent, useEffect, useRef } from 'react'
import { isFocusLost } from './take-lost-focus'

/**
 * For a part of the page whose controls come and go with what is known: when the one with the focus is gone, the part
 * itself has it, and Tab goes on from there.
 */
export function useHeldFocus<Part extends HTMLElement>() {
  const part = useRef<Part>(null)
  const focused = useRef<Element>(null)
  useEffect(() => {
    // A busy button gets the focus back by itself.
    const isBusy = focused.current?.isConnected && focused.current.matches('[data-loading]')
    if (focused.current && !isBusy && isFocusLost()) part.current?.focus({ preventScroll: true })
  })
  return {
    ref: part,
    tabIndex: -1,
    onFocus: ({ target }: FocusEvent) => {
      focused.current = target
    },
    onBlur: ({ relatedTarget }: FocusEvent) => {
      if (relatedTarget) focused.current = null
    },
  }
}
