/*
 * Turns a length in seconds into a translated label, without seconds from one hour on: 3725 gives
 * 1 hour 2 minutes, 125 gives 2 minutes 5 seconds.
 */
import { getT } from '@renderer/lib/i18n'
import type { Seconds } from '@shared/time/durations'
import { recoveryWords } from './words'

export function formatOrphanDurationLabel(duration: Seconds): string {
  const { t } = getT(recoveryWords)
  // A negative length counts as 0.
  const total = Math.max(0, Math.floor(duration))
  const [hours, minutes, seconds] = [Math.floor(total / 3600), Math.floor(total / 60) % 60, total % 60]
  if (hours > 0) return t('meetingRecoveryDurationHourMin', { hours, minutes })
  return minutes > 0
    ? t('meetingRecoveryDurationMinSec', { minutes, seconds })
    : t('meetingRecoveryDurationSec', { seconds })
}
