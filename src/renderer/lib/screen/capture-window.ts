import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { useSubscription } from '@renderer/lib/use-subscription'
import { SECOND } from '@shared/time/durations'
import { screenWords } from './words'

type CaptureWindowState = 'minimised' | 'visible' | 'gone'

/** Also of what the end of such a recording says, so that one closed window is told once. */
export const CAPTURE_WINDOW_TOAST = 'capture-window-state'

/** A minimised window is recorded as a still or black picture, which nobody should find out from the film. */
function showCaptureWindowToast(state: CaptureWindowState): void {
  const { t } = getT(screenWords)
  if (state === 'minimised')
    notify('info', t('screenRecWindowMinimised'), { duration: 8 * SECOND, id: CAPTURE_WINDOW_TOAST })
  else if (state === 'gone')
    notify('warning', t('screenRecWindowClosed'), { duration: 20 * SECOND, id: CAPTURE_WINDOW_TOAST })
  else dismissNotify(CAPTURE_WINDOW_TOAST)
}

/** Mounted once, above the pages. */
export function useCaptureWindowState(): void {
  useSubscription(desktop.recorder.onCaptureWindowState, showCaptureWindowToast)
}
