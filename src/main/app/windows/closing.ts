/*
 * Turns a close of the main window into a hide or a minimise, except while the app quits. The
 * listener cancels the close at once and, during a recording, starts a question in the background.
 * Its answer can then only hide the window or leave it, and one flag per window keeps a second
 * question from opening.
 */
import { runInBackground } from '@main/background'
import { isQuitting } from '@main/lifecycle'
import { isRecording } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import type { ShellWindow } from '@shell/api'

/** Closing only hides the main window: its page may be recording or saving. It really closes at quit. */
export function hideOnClose(window: ShellWindow): void {
  let isAsking = false

  async function ask(): Promise<void> {
    isAsking = true
    try {
      if (await confirmClose(window)) hideOrMinimize(window)
    } finally {
      // Cleared even when the dialog fails, or later closes during a recording would do nothing.
      isAsking = false
    }
  }

  window.on('close', (event) => {
    if (isQuitting()) return
    event.preventDefault()
    if (!isRecording()) hideOrMinimize(window)
    else if (!isAsking) runInBackground('[Main] the question on closing', ask)
  })
}

/** Without a tray nothing would bring a hidden window back. */
function hideOrMinimize(window: ShellWindow): void {
  if (getShell().supports('tray')) window.hide()
  else window.minimize()
}

async function confirmClose(parent: ShellWindow): Promise<boolean> {
  const shell = getShell()
  const answer = await shell.dialogs.showMessageBox({
    type: 'warning',
    title: mainText('recordingInProgressTitle'),
    message: mainText('closeRecordingMessage'),
    detail: mainText('closeRecordingDetail'),
    buttons: [mainText(shell.supports('tray') ? 'minimizeToTray' : 'minimizeWindow'), mainText('dialogCancel')],
    defaultId: 0,
    cancelId: 1,
    parent,
  })
  // Cancel is button 1 and also the `cancelId`, so only button 0 agrees.
  return answer === 0
}
