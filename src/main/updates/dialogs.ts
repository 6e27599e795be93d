import type { UpdateCheckResult } from '@bridge/namespaces/update'
import { isBusy } from '../recording/is-recording'
import { getShell } from '../shell'
import { mainText } from '../strings'

const RESTART_BUTTON = 0
const LATER_BUTTON = 1

/** Tells the person what their check found. Answers whether they want to restart into the new version now. */
export async function showCheckResult(result: UpdateCheckResult, downloadedVersion: string | null): Promise<boolean> {
  const { app, dialogs } = getShell()
  const { otherCopy, error, updateAvailable, version = '' } = result
  const available = {
    title: mainText('updateAvailableTitle'),
    message: mainText('updateAvailableMessage', { version }),
  }

  if (otherCopy) await showOtherCopyDialog()
  else if (error) await tell('error', mainText('updateFailedTitle'), mainText('updateFailedMessage', { error }))
  else if (!updateAvailable) {
    await tell('info', mainText('noUpdatesTitle'), mainText('noUpdatesMessage', { version: app.version }))
  } else if (!downloadedVersion || isBusy()) await tell('info', available.title, available.message)
  else {
    const buttons = [mainText('updateRestartNow'), mainText('updateLater')]
    const choice = { buttons, defaultId: RESTART_BUTTON, cancelId: LATER_BUTTON }
    return (await dialogs.showMessageBox({ type: 'info', ...available, ...choice })) === RESTART_BUTTON
  }
  return false
}

export function showOtherCopyDialog(): Promise<void> {
  return tell('info', mainText('updateOtherCopyTitle'), mainText('updateOtherCopyMessage'))
}

async function tell(type: 'info' | 'error', title: string, message: string): Promise<void> {
  await getShell().dialogs.showMessageBox({ type, title, message, buttons: [mainText('dialogOk')] })
}
