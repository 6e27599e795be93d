import { focusPage } from '@renderer/lib/navigation/page-focus'
import { useRef, useState } from 'react'
import { returnLostFocus } from './take-lost-focus'

interface FocusHandlers {
  onOpenAutoFocus?: (event: Event) => void
  onCloseAutoFocus?: (event: Event) => void
}

/** By the content of each dialog, what had the focus when it opened. */
const openers = new WeakMap<EventTarget, Element | null>()

/**
 * Returns the focus to whatever had it when a dialog opened. The primitive does so only for a trigger of its own,
 * and most of our dialogs are opened by state. Whoever has moved on while the dialog closed keeps the focus. A dialog
 * that takes the place of another returns it to where the first was opened. For a component that is there only while the
 * dialog is open.
 */
export function useReturnFocus({ onOpenAutoFocus, onCloseAutoFocus }: FocusHandlers): Required<FocusHandlers> {
  // A field with `autoFocus` takes the focus so early that the primitive never calls `onOpenAutoFocus`.
  const [focusedBefore] = useState(() => menuTriggerOf(document.activeElement) ?? document.activeElement)
  const opener = useRef(focusedBefore)
  return {
    onOpenAutoFocus(event) {
      const focused = document.activeElement
      const replaced = focused?.closest('[role=dialog][data-state=closed]')
      opener.current = (replaced && openers.get(replaced)) ?? menuTriggerOf(focused) ?? focused
      if (event.currentTarget) openers.set(event.currentTarget, opener.current)
      onOpenAutoFocus?.(event)
    },
    onCloseAutoFocus(event) {
      returnLostFocus(onCloseAutoFocus)(event)
      if (event.defaultPrevented || !(opener.current instanceof HTMLElement)) return
      event.preventDefault()
      if (opener.current.isConnected && opener.current !== document.body) opener.current.focus()
      // It went with what was done there, or with a menu: Tab then goes on from the top of the page.
      else focusPage()
    },
  }
}

/** A menu entry is gone by the time its dialog closes; the menu's button is still there. */
function menuTriggerOf(element: Element | null): Element | null {
  const triggerId = element?.closest('[role="menu"]')?.getAttribute('aria-labelledby')
  return triggerId ? document.getElementById(triggerId) : null
}
