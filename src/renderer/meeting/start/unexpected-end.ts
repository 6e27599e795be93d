import { getT } from '@renderer/lib/i18n'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import { notify } from '@renderer/lib/notify'
import { startWords } from './words'

/**
 * A recording that broke off is saved like one that was stopped, so nothing else tells the person who is still talking.
 * The cloud's errors are sentences; those of the engine on this computer are for the log.
 */
export function showUnexpectedEnd(engine: StartEngine, error: string | undefined): void {
  const { t } = getT(startWords)
  const reason = engine === 'cloud' && error ? error : t('recordingBrokeOffEngine')
  notify('error', t('recordingBrokeOff'), {
    body: t('recordingBrokeOffBody', { reason }),
    duration: Number.POSITIVE_INFINITY,
  })
}
