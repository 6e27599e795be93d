import { useRecordHubStore, useTranscribeHubStore } from '@renderer/lib/navigation/hubs'
import { screenShortcutTarget, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useMeetingScreenStore } from '@renderer/lib/screen/meeting-screen'
import { openMeetingStart } from '@renderer/meeting/state/start-store'

export const OPEN_NEW_MENU_EVENT = 'quorvel:open-new-menu'

declare global {
  interface WindowEventMap {
    [OPEN_NEW_MENU_EVENT]: Event
  }
}

export type NewAction = 'record' | 'screen' | 'upload' | 'link' | 'cloud'

const TRANSCRIBE_TAB_OF = { upload: 'upload', link: 'social', cloud: 'cloud' } as const

export function openNewMenuIfShown(): boolean {
  if (!document.querySelector('[data-new-menu-trigger]')) return false
  window.dispatchEvent(new Event(OPEN_NEW_MENU_EVENT))
  return true
}

/** The hub's tab is set first, so that it shows it also when it is on screen already. */
export function openNewAction(action: NewAction, navigate: (to: string) => void): void {
  if (action === 'record') openMeetingStart()
  else if (action === 'screen') openScreenShortcut()
  else useTranscribeHubStore.getState().requestFocus('active', TRANSCRIBE_TAB_OF[action])
  navigate(action === 'record' || action === 'screen' ? '/record' : '/upload')
}

/** There is one recorder for meetings and screens: "the screen" is a meeting with the screen on, unless one runs. */
export function openScreenShortcut(): 'screen' | 'meeting' {
  const { globalRecordingMode, phase, selectedSource } = useScreenRecordingStore.getState()
  const tab = screenShortcutTarget(globalRecordingMode, phase) === 'screen-tab' ? 'screen' : 'meeting'
  if (tab === 'meeting') {
    const meetingScreen = useMeetingScreenStore.getState()
    meetingScreen.setEnabled(true)
    if (!selectedSource) meetingScreen.requestPicker()
  }
  useRecordHubStore.getState().requestFocus('active', tab)
  return tab
}
