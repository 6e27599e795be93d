/** The notes panel: the meeting's page in a window of its own. A recording or a save in it dies with the window. */

import { panelClose, panelFocus } from '@bridge/namespaces/notes-panel'
import { runInBackground } from '@main/background'
import { isQuitting } from '@main/lifecycle'
import { getRecordingOwner, getRecordingState } from '@main/recording/state'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { watchDocument } from '@main/window/document-loss'
import { attachZoomControls } from '@main/window/input/zoom'
import { bringForward } from '@main/window/overlays'
import { MAIN_WINDOW_MIN_SIZE } from '@main/window/placement'
import { safeSend } from '@main/window/push'
import type { Unsubscribe } from '@shared/events'
import type { Cancellable, ShellPage, ShellWindow } from '@shell/api'
import * as z from 'zod'

const PANEL_SIZE = { width: 680, height: 860 }

let panel: ShellWindow | null = null
/** Set while the page records or saves. */
let hold: { stopWatching: Unsubscribe; isAwaitingAnswer: boolean } | null = null

export function startNotesPanel(): void {
  const isPanel = (page: ShellPage) => page === getNotesPanelWindow()?.page
  serve(panelFocus, { focusPanel: () => ({ focused: focusPanel() }), reopenPanel })
  serve(panelClose, {
    setRecording: {
      args: [z.boolean()],
      run: (page, isActive) => {
        if (isPanel(page)) setNotesPanelRecordingActive(isActive)
      },
    },
    panelCloseConfirmed: {
      args: [z.boolean()],
      run: (page, shouldClose) => {
        if (!getNotesPanelWindow()) return { closed: shouldClose }
        if (!isPanel(page)) return { closed: false }
        if (shouldClose) closeWithoutAsking()
        else if (hold) hold.isAwaitingAnswer = false
        return { closed: shouldClose }
      },
    },
  })
}

export function getNotesPanelWindow(): ShellWindow | null {
  return panel && !panel.isDestroyed() ? panel : null
}

export function createNotesPanelWindow(title = ''): ShellWindow {
  const { windows, displays, app } = getShell()
  const { workArea } = displays.primary()
  const window = windows.create({
    content: { file: 'pages/index.html', hash: '/meeting-notes', query: { 'notes-panel': title } },
    bridge: true,
    bounds: { width: PANEL_SIZE.width, height: Math.min(PANEL_SIZE.height, workArea.height) },
    minSize: MAIN_WINDOW_MIN_SIZE,
    frameless: true,
  })
  window.on('close', (event) => holdClose(window, event))
  attachZoomControls(window.page, app.platform)
  panel = window
  return window
}

/** While its page records or saves, the page is asked first, as for a close by the person. */
function closeNotesPanelWindow(): void {
  getNotesPanelWindow()?.close()
}

function setNotesPanelRecordingActive(isActive: boolean): void {
  hold?.stopWatching()
  const page = isActive && getNotesPanelWindow()?.page
  // A page that is gone can no longer answer.
  const release = () => setNotesPanelRecordingActive(false)
  hold = page ? { stopWatching: watchDocument(page, release), isAwaitingAnswer: false } : null
}

function focusPanel(): boolean {
  const window = getNotesPanelWindow()
  if (window) bringForward(window)
  return window !== null
}

function reopenPanel() {
  if (focusPanel()) return { opened: true } as const
  const { kind, title } = getRecordingState()
  if (kind !== 'meeting') return { opened: false, reason: 'no-active-meeting' } as const
  // The transcript lives in the owner's page: a new window would show an empty meeting.
  if (getRecordingOwner()?.isDestroyed() === false) return { opened: false, reason: 'owner-window-alive' } as const
  bringForward(createNotesPanelWindow(title))
  return { opened: true } as const
}

/** A second close while the first has no answer is asked about by the system, since the page may hang. */
function holdClose(window: ShellWindow, event: Cancellable): void {
  if (!hold || isQuitting()) return
  event.preventDefault()
  if (hold.isAwaitingAnswer) runInBackground('[NotesPanel] the question on closing', () => askToClose(window))
  else safeSend(window, panelClose.onPanelCloseRequested)
  hold.isAwaitingAnswer = !hold.isAwaitingAnswer
}

async function askToClose(parent: ShellWindow): Promise<void> {
  const answer = await getShell().dialogs.showMessageBox({
    type: 'warning',
    title: mainText('recordingInProgressTitle'),
    message: mainText('closeRecordingMessage'),
    detail: mainText('closePanelDetail'),
    buttons: [mainText('closeAnyway'), mainText('dialogCancel')],
    defaultId: 1,
    cancelId: 1,
    parent,
  })
  if (answer === 0) parent.destroy()
}

function closeWithoutAsking(): void {
  setNotesPanelRecordingActive(false)
  closeNotesPanelWindow()
}
