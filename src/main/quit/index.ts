/** Quitting: a question while something records or is not saved, then the recording's end, then everything else. */

import { runInBackground } from '@main/background'
import { isQuitting, setQuitting } from '@main/lifecycle'
import { isRecording } from '@main/recording/is-recording'
import { getRecordingOwner } from '@main/recording/state'
import { requestRendererTerminateForQuit } from '@main/recording/terminate'
import { hasUnsavedSound } from '@main/recording/unsaved-sound'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { isDeepLink } from '@shared/deep-link'

/** This launch follows a restart: its window opens even when the application starts in the background. */
export const SHOW_SWITCH = '--show'

let stage: 'none' | 'asking' | 'terminating' = 'none'
let commandAfterQuit: string[] | null = null

/** Every quit passes here, whoever asks for it: a menu, a signal or a page. */
export function guardQuit(): void {
  const { app } = getShell()
  app.on('terminate-requested', (event) => {
    event.preventDefault()
    runInBackground('[Main] quitting on a signal', quitWithoutAsking)
  })
  stage = 'none'
  app.on('before-quit', (event) => {
    if (stage !== 'none') {
      event.preventDefault()
    } else if ((isRecording() || hasUnsavedSound()) && !isQuitting()) {
      event.preventDefault()
      runInBackground('[Main] the question on quitting', askBeforeQuitting)
    } else {
      setQuitting(true)
      getShell().shortcuts.unregisterAll()
      if (commandAfterQuit) app.relaunchAfterQuit(commandAfterQuit)
      commandAfterQuit = null
    }
  })
}

/** Asks no question, but still lets a running recording end in order. */
async function quitWithoutAsking(): Promise<void> {
  if (stage === 'terminating') return
  setQuitting(true)
  const page = isRecording() ? (getRecordingOwner() ?? getMainWindow()?.page) : null
  if (page) {
    stage = 'terminating'
    await requestRendererTerminateForQuit(page, 'user-quit-anyway')
  }
  stage = 'none'
  getShell().app.quit()
}

/** Quits as usual and then starts this program again, without the link that opened it. */
export function relaunch(): void {
  const { app } = getShell()
  const switches = app.argv.filter((argument) => !isDeepLink(argument) && argument !== SHOW_SWITCH)
  commandAfterQuit = [...app.command, ...switches, SHOW_SWITCH]
  app.quit()
}

async function askBeforeQuitting(): Promise<void> {
  stage = 'asking'
  const isConfirmed = await confirmQuit().finally(() => {
    if (stage === 'asking') stage = 'none'
  })
  if (isQuitting()) return
  if (isConfirmed) await quitWithoutAsking()
  else commandAfterQuit = null
}

async function confirmQuit(): Promise<boolean> {
  const isUnsaved = hasUnsavedSound()
  const answer = await getShell().dialogs.showMessageBox({
    type: 'warning',
    title: mainText(isUnsaved ? 'unsavedSoundTitle' : 'recordingInProgressTitle'),
    message: mainText(isUnsaved ? 'quitUnsavedSoundMessage' : 'quitRecordingMessage'),
    detail: mainText(isUnsaved ? 'quitUnsavedSoundDetail' : 'quitRecordingDetail'),
    buttons: [mainText('quitAnyway'), mainText('dialogCancel')],
    defaultId: 1,
    cancelId: 1,
  })
  return answer === 0
}
