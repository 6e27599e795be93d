/** The shares of the namespaces `notes` and `meeting` that concern the notes panel's window. */
import { push, request } from '../operations'

export const panelFocus = {
  /** Never makes a window. */
  focusPanel: request<() => { focused: boolean }>('notes:focus-panel'),
  reopenPanel:
    request<() => { opened: true } | { opened: false; reason: 'no-active-meeting' | 'owner-window-alive' }>(
      'notes:reopen-panel',
    ),
}

/** Only the panel's own page is heard. */
export const panelClose = {
  /** While it is on, a close of the window is held back and the page is asked. */
  setRecording: request<(isRecordingOrSaving: boolean) => void>('meeting:set-recording'),
  panelCloseConfirmed: request<(shouldClose: boolean) => { closed: boolean }>('meeting:panel-close-confirmed'),
  onPanelCloseRequested: push.disposer<[]>('meeting:panel-close-requested'),
}
