import { isTyping } from '@renderer/lib/keys'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { isFocusInOverlay } from './page-focus'

/** Escape leads from a hub's tab back to its tiles, unless it is meant for a field or an overlay. */
export function useEscapeToGoBack(goBack: () => void): void {
  useWindowEvent('keydown', (event) => {
    // A dialog, menu or tooltip that closes on Escape prevents the default.
    if (event.key !== 'Escape' || event.defaultPrevented || isTyping(event) || isFocusInOverlay()) return
    if (!document.activeElement?.matches('[role=combobox]')) goBack()
  })
}
