/** The notification of a job that ended, which leads back to its transcript. */
import { type PostProcessingStatusEvent, postProcessing } from '@bridge/namespaces/post-processing'
import { showNotification } from '@main/notifications'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { bringForward, pickWindowToBringForward } from '@main/window/overlays'
import { safeSend } from '@main/window/push'

/**
 * A cancelled job, like one that still waits or runs, shows nothing. A target language changes the
 * title of a success, but not that of a failure.
 */
export function notifyOfEnd(event: PostProcessingStatusEvent): void {
  if (event.status !== 'completed' && event.status !== 'failed') return
  const readyTitle = event.targetLanguage ? 'translationReadyTitle' : 'transcriptChangedTitle'
  const title = mainText(event.status === 'completed' ? readyTitle : 'transcriptNotChangedTitle')
  // An empty name is replaced too, not just an absent one.
  showNotification(title, event.displayName || mainText('clickToOpenTranscript'), {}, () => openTranscript(event))
}

/**
 * Windows are looked up at the click, since those open when the job ended may have closed by then.
 * With no window left, the click does nothing.
 */
function openTranscript({ queueItemId, transcriptId, targetLanguage }: PostProcessingStatusEvent): void {
  const { windows } = getShell()
  const window = pickWindowToBringForward(windows.focused(), windows.all())
  if (!window) return
  bringForward(window)
  safeSend(window, postProcessing.onNotificationClicked, { queueItemId, transcriptId, targetLanguage })
}
