/** The toasts about a save's outcome, for whoever follows it. */
import { launchValues } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { SECOND } from '@shared/time/durations'
import type { EnhanceFailure } from './events'
import { saveWords } from './words'

export function showStoredNotTranscribedToast(): void {
  const { t } = getT(saveWords)
  notify('info', t('meetingStoredNotTranscribedTitle'), {
    body: t('meetingStoredNotTranscribedBody'),
    duration: 15 * SECOND,
    action: {
      label: t('meetingStoredTranscribeAction'),
      onClick: () => window.open(`${launchValues.cloud.webUrl}/files`, '_blank', 'noopener'),
    },
  })
}

/** A rate limit and the person's own choice are no failures. Where another try would fail too, it gives the reason. */
export function showEnhanceFailedToast({ error, rateLimit, skippedByChoice, isFinal }: EnhanceFailure): void {
  if (rateLimit || skippedByChoice) return
  const { t } = getT(saveWords)
  const saved = t('meetingDialogEnhanceFailedSaved')
  notify(isFinal ? 'info' : 'warning', t('meetingDialogEnhanceFailedTitle'), {
    body: isFinal ? `${error} ${saved}` : saved,
    duration: 6 * SECOND,
  })
}

export function showEnhancedSaveFailedToast(): void {
  const { t } = getT(saveWords)
  notify('warning', t('meetingAppEnhancedSaveFailedTitle'), {
    body: t('meetingAppEnhancedSaveFailedBody'),
    duration: 6 * SECOND,
  })
}
