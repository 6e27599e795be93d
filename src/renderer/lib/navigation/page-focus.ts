/** Where the focus goes when the page changes: to its title, so that Tab goes on in the page and the title is read out. */
import { useEffect, useRef } from 'react'
import { useLocation } from 'react-router'

export const PAGE_ID = 'page'

export function focusPage(): void {
  const page = document.getElementById(PAGE_ID)
  const target = page?.querySelector<HTMLElement>('h1[tabindex]') ?? page
  target?.focus({ preventScroll: true })
}

export function isFocusInOverlay(): boolean {
  return Boolean(document.activeElement?.closest('[role=dialog], [role=alertdialog], [role=menu]'))
}

/** Whether the focus is where a change of page leaves it, and not where the person or the page has put it since. */
export function isFocusUnplaced(): boolean {
  const focused = document.activeElement ?? document.body
  return focused.matches(`body, #${PAGE_ID}, #${PAGE_ID} h1`) || !!focused.closest('[role=menu][data-state=closed]')
}

/** Neither a page that placed the focus itself nor an open dialog or menu loses it. */
function focusPageUnlessPlaced(): void {
  if (!isFocusInOverlay() && !document.activeElement?.closest(`#${PAGE_ID}`)) focusPage()
}

export function useFocusOnPageChange(): void {
  const { pathname } = useLocation()
  const shownPath = useRef(pathname)
  useEffect(() => {
    if (shownPath.current !== pathname) focusPageUnlessPlaced()
    shownPath.current = pathname
  }, [pathname])
}

/** For a menu or dialog that can lead to a page: after `leaveForPage` the focus does not go back to its opener. */
export function usePageFocusAfter() {
  const hasLeft = useRef(false)
  return {
    leaveForPage() {
      hasLeft.current = true
    },
    onCloseAutoFocus(event: Event) {
      if (!hasLeft.current) return
      hasLeft.current = false
      event.preventDefault()
      focusPageUnlessPlaced()
    },
  }
}
