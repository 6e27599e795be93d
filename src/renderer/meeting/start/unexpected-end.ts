import { getT } from '@renderer/lib/i18n'
import type { CaptureState } from '@renderer/lib/live/capture-state'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { notify } from '@renderer/lib/notify'
import { tellOutside } from '@renderer/lib/notify/outside'
import { startWords } from './words'

/**
 * A recording that broke off is saved like one that was stopped, so nothing else tells the person who is still talking.
 * The errors of the engine on this computer are for the log; all others are sentences.
 */
export function showUnexpectedEnd(engine: StartEngine, { error, audioCaptureStopped }: CaptureState): void {
  const { t } = getT(startWords)
  const isSentence = engine === 'cloud' || audioCaptureStopped
  const reason = isSentence && error ? error : t('recordingBrokeOffEngine')
  const [title, body] = [t('recordingBrokeOff'), t('recordingBrokeOffBody', { reason })]
  notify('error', title, { body, duration: Number.POSITIVE_INFINITY })
  tellOutside(title, body)
}
