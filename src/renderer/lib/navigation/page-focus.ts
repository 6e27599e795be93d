/**
 * Where the focus goes when the page changes: to its title, so that Tab goes on in the page and the title is read out.
 * And where it goes when what had it is removed.
 */
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useEffect, useRef } from 'react'

export const PAGE_ID = 'page'

/** On a part of the page that has the focus in place of what was removed. For everybody who asks, the focus is lost. */
const STAND_IN = 'data-focus-stand-in'

/** Time for whatever knows a better place for the focus. */
const STAND_IN_DELAY_MS = 100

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
  return (
    focused.matches(`body, #${PAGE_ID}, #${PAGE_ID} h1, [${STAND_IN}]`) ||
    !!focused.closest(':is([role=menu], [role=dialog])[data-state=closed]')
  )
}

/** Neither a page that placed the focus itself nor an open dialog or menu loses it. */
function focusPageUnlessPlaced(): void {
  const isPlaced = !isOnStandIn() && document.activeElement?.closest(`#${PAGE_ID}`)
  if (!isFocusInOverlay() && !isPlaced) focusPage()
}

export function isOnStandIn(): boolean {
  return document.activeElement?.hasAttribute(STAND_IN) ?? false
}

/**
 * A `ref` for the page. A button is often removed with what it does, such as "Try again" while it is tried. The nearest
 * part of the page that is left then has the focus, so that Tab, the keys and a screen reader go on from there.
 */
export function holdLostFocus(page: HTMLElement | null): (() => void) | undefined {
  if (!page) return undefined
  /** What had the focus last, then its ancestors. */
  let path: HTMLElement[] = []
  const isRemoved = () => path[0]?.isConnected === false

  function remember(event: FocusEvent) {
    path = event.composedPath().filter((step) => step instanceof HTMLElement)
  }

  function hold() {
    if (!isRemoved()) return
    const left = path.filter((ancestor) => ancestor.isConnected)
    path = []
    // An ancestor that has no box of its own can't have the focus.
    if (document.activeElement === document.body) left.some(standIn)
  }

  const observer = new MutationObserver(() => {
    if (isRemoved()) setTimeout(hold, STAND_IN_DELAY_MS)
  })
  observer.observe(page, { childList: true, subtree: true })
  page.addEventListener('focusin', remember)
  return () => {
    observer.disconnect()
    page.removeEventListener('focusin', remember)
  }
}

/** Returns whether the element took the focus. A group of tabs or choices hands it on to one of them. */
function standIn(element: HTMLElement): boolean {
  const isFocusable = element.hasAttribute('tabindex')
  if (!isFocusable) element.tabIndex = -1
  element.setAttribute(STAND_IN, '')
  element.focus({ preventScroll: true })

  function stepBack() {
    // The window lost the focus, and will give it back.
    if (document.activeElement === element) return
    element.removeEventListener('blur', stepBack)
    element.removeAttribute(STAND_IN)
    if (!isFocusable) element.removeAttribute('tabindex')
  }
  element.addEventListener('blur', stepBack)
  stepBack()
  return document.activeElement !== document.body
}

export function useFocusOnPageChange(pathname: string): void {
  const shownPath = useRef(pathname)
  useEffect(() => {
    if (shownPath.current !== pathname) {
      // In a low window the last page may have been scrolled as a whole.
      document.getElementById(PAGE_ID)?.parentElement?.scrollTo(0, 0)
      focusPageUnlessPlaced()
    }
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

/**
 * Many press a button twice. By then it may be disabled or gone, and the second press would select a word nearby and take
 * the focus from what the first one has opened.
 */
export function useSecondPressGuard(): void {
  const hasPressedButton = useRef(false)
  useWindowEvent(
    'mousedown',
    (event) => {
      const isOnButton = event.target instanceof Element && event.target.closest('button') !== null
      if (event.detail < 2) hasPressedButton.current = isOnButton
      else if (hasPressedButton.current && !isOnButton) event.preventDefault()
    },
    { capture: true },
  )
}
