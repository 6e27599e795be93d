import { isTyping } from '@renderer/lib/keys'
import { PLACES } from '@renderer/lib/navigation/places'
import { SHORTCUTS } from '@renderer/lib/navigation/shortcuts'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useLocation, useNavigate } from 'react-router'
import { activeFlowItem } from '../sidebar/active-item'
import { openNewMenuIfShown } from '../sidebar/new-actions'

export function useKeyboardShortcuts({ onShowCommandPalette }: { onShowCommandPalette(): void }): void {
  const navigate = useNavigate()
  const { pathname, search, key: shownKey } = useLocation()

  function goTo(href: string) {
    // The library's views share one path, yet each is a place of its own.
    const isThere = href === pathname && activeFlowItem(pathname, search) === activeFlowItem(href, '')
    // The router keeps a page on screen until the next one has loaded.
    const isLeaving = (history.state?.key ?? shownKey) !== shownKey
    if (!isThere || isLeaving) void navigate(href)
  }

  function actionOf({ key, shiftKey }: KeyboardEvent): (() => void) | undefined {
    // Some keyboards need Shift for their digits.
    const place = SHORTCUTS.navigation[Number(key) - 1]
    if (place) return () => goTo(place.href)
    if (shiftKey) return undefined
    if (key === SHORTCUTS.newMenu.toLowerCase()) return () => openNewMenuIfShown() || goTo(PLACES.record.href)
    if (key === SHORTCUTS.upload.toLowerCase()) return () => goTo(PLACES.upload.href)
    if (key === SHORTCUTS.search.toLowerCase()) return onShowCommandPalette
    return undefined
  }

  useWindowEvent('keydown', (event) => {
    if (isTyping(event) || !(event.ctrlKey || event.metaKey)) return
    const action = actionOf(event)
    if (!action) return
    event.preventDefault()
    action()
  })
}
