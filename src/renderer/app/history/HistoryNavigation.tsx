import type { HistoryDirection } from '@bridge/namespaces/nav'
import { isMacPlatform } from '@renderer/lib/appearance'
import { desktop } from '@renderer/lib/desktop'
import { isTyping } from '@renderer/lib/keys'
import { type NavHistory, pageHistory, routerIndex } from '@renderer/lib/navigation/page-history'
import { useSubscription } from '@renderer/lib/use-subscription'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useLayoutEffect } from 'react'
import { useLocation, useNavigate, useNavigationType } from 'react-router'
import { historyDirectionForKey, historyDirectionForMouseButton } from './directions'

const MIDDLE_BUTTON = 1

export function HistoryNavigation() {
  useHistoryNavigation(pageHistory, isMacPlatform())
  return null
}

/** Back and Forward by key, mouse button, menu and gesture. None of them ever steps out of the application. */
export function useHistoryNavigation(record: NavHistory, isMac: boolean): void {
  const location = useLocation()
  const action = useNavigationType()
  const navigate = useNavigate()

  useLayoutEffect(() => {
    // An address that was set past the router is a new page, too, and has no number yet.
    const isUnnumbered = routerIndex() < 0
    if (isUnnumbered) window.history.replaceState({ idx: record.nextIndex() }, '')
    record.record(routerIndex(), location.pathname + location.search, isUnnumbered ? 'PUSH' : action)
    desktop.nav.reportHistoryState({ canGoBack: record.canGoBack(), canGoForward: record.canGoForward() })
  }, [record, location, action])

  function step(direction: HistoryDirection) {
    if (direction === 'back' && record.canGoBack(routerIndex())) void navigate(-1)
    if (direction === 'forward' && record.canGoForward(routerIndex())) void navigate(1)
  }

  function stepInstead(event: Event, direction: HistoryDirection | null) {
    if (!direction) return
    event.preventDefault()
    step(direction)
  }

  /**
   * Links to our pages that the router left alone: plain ones inside a text, which would add an entry with no way
   * back from it, and those asked to open in a new window, which would reach the person's own browser.
   */
  function followLink(event: MouseEvent) {
    const href = event.target instanceof Element && event.target.closest('a[href^="#/"]')?.getAttribute('href')
    if (!href || event.defaultPrevented || event.button > MIDDLE_BUTTON) return
    event.preventDefault()
    void navigate(href.slice(1))
  }

  useWindowEvent('click', followLink)
  useWindowEvent('auxclick', followLink)
  useSubscription(desktop.nav.onHistoryStep, step)
  useWindowEvent('mouseup', (event) => {
    // A button that the desktop shell took comes back as a step from the main process.
    if (!event.defaultPrevented) stepInstead(event, historyDirectionForMouseButton(event.button))
  })
  useWindowEvent(
    'keydown',
    (event) => {
      const direction = isTyping(event) ? null : historyDirectionForKey(event, isMac)
      // Else a slider with the focus would take the arrow, too.
      if (direction) event.stopPropagation()
      stepInstead(event, direction)
    },
    { capture: true },
  )
}
