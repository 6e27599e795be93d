import { isComposing } from '@renderer/lib/keys'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { type ExitChoice, meetingExitChoice } from '@renderer/meeting/state/exit'

export const ASK_KEY = 'J'

interface MeetingShortcuts {
  onExit(choice: ExitChoice): void
  onAsk(): void
}

/** They work inside the notes too, so they are taken before the editor sees them. */
export function useMeetingShortcuts({ onExit, onAsk }: MeetingShortcuts): void {
  function onKeyDown(event: KeyboardEvent): void {
    // Windows reports AltGr as Control and Alt, and AltGr+S is a letter in Polish.
    if (isComposing(event) || event.getModifierState('AltGraph')) return
    const choice = meetingExitChoice(event)
    const asks = (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey && event.code === `Key${ASK_KEY}`
    if (!choice && !asks) return
    event.preventDefault()
    event.stopPropagation()
    if (choice) onExit(choice)
    else onAsk()
  }
  useWindowEvent('keydown', onKeyDown, { capture: true })
}
