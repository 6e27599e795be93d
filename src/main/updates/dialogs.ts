import type { UpdateCheckResult } from '@bridge/namespaces/update'
import { isBusy } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import type { MessageBoxOptions } from '@shell/api'

type Notice = Pick<MessageBoxOptions, 'type' | 'title' | 'message'>

const RESTART_BUTTON = 0
const LATER_BUTTON = 1

/** Tells the person what their check found. Returns whether they want to restart into the new version now. */
export async function showCheckResult(result: UpdateCheckResult, downloadedVersion: string | null): Promise<boolean> {
  const notice = noticeOf(result)
  if (!result.updateAvailable || !downloadedVersion || isBusy()) {
    await tell(notice)
    return false
  }
  const answer = await getShell().dialogs.showMessageBox({
    ...notice,
    buttons: [mainText('updateRestartNow'), mainText('updateLater')],
    defaultId: RESTART_BUTTON,
    cancelId: LATER_BUTTON,
  })
  return answer === RESTART_BUTTON
}

export function showOtherCopyDialog(): Promise<void> {
  return tell(noticeOf({ updateAvailable: false, otherCopy: true }))
}

export function showUpdateWaitsDialog(): Promise<void> {
  return tell({ type: 'info', title: mainText('updateAvailableTitle'), message: mainText('updateWaitsForMeeting') })
}

function noticeOf({ otherCopy, error, updateAvailable, version = '' }: UpdateCheckResult): Notice {
  if (otherCopy) {
    return { type: 'info', title: mainText('updateOtherCopyTitle'), message: mainText('updateOtherCopyMessage') }
  }
  if (error) {
    return { type: 'error', title: mainText('updateFailedTitle'), message: mainText('updateFailedMessage', { error }) }
  }
  if (updateAvailable) {
    const message = mainText('updateAvailableMessage', { version })
    return { type: 'info', title: mainText('updateAvailableTitle'), message }
  }
  const message = mainText('noUpdatesMessage', { version: getShell().app.version })
  return { type: 'info', title: mainText('noUpdatesTitle'), message }
}

async function tell(notice: Notice): Promise<void> {
  await getShell().dialogs.showMessageBox({ ...notice, buttons: [mainText('dialogOk')] })
}
