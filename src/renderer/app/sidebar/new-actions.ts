/*
 * Carries out a choice from the menu for new recordings, and lets other code open that menu
 * through a window event. Recording and screen open their own start and go to `/record`; the
 * others pick a tab of the hub and go to `/upload`.
 */
import { useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { openMeetingStart, openScreenStart } from '@renderer/meeting/start/open-start'

export const OPEN_NEW_MENU_EVENT = 'quorvel:open-new-menu'

declare global {
  interface WindowEventMap {
    [OPEN_NEW_MENU_EVENT]: Event
  }
}

export type NewAction = 'record' | 'screen' | 'upload' | 'link' | 'cloud'

const TRANSCRIBE_TAB_OF = { upload: 'upload', link: 'social', cloud: 'cloud' } as const

export function openNewMenuIfShown(): boolean {
  // Without a trigger in the page the event is not sent, and false tells the caller so.
  if (!document.querySelector('[data-new-menu-trigger]')) return false
  window.dispatchEvent(new Event(OPEN_NEW_MENU_EVENT))
  return true
}

/** The hub's tab is set first, so that it shows it also when it is on screen already. */
export function openNewAction(action: NewAction, navigate: (to: string) => void): void {
  if (action === 'record') openMeetingStart()
  else if (action === 'screen') openScreenStart()
  else useTranscribeHubStore.getState().requestFocus('active', TRANSCRIBE_TAB_OF[action])
  navigate(action === 'record' || action === 'screen' ? '/record' : '/upload')
}
