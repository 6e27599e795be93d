import { formatAgo, parseDate } from '@renderer/lib/dates'
import { getT } from '@renderer/lib/i18n'
import { MINUTE } from '@shared/time/durations'
import { importWords } from '../words'

/** "7 minutes ago". Empty when the time can't be read. */
export function relativeTime(isoTime: string | undefined, locale: string, now = Date.now()): string {
  const date = parseDate(isoTime)
  if (!date) return ''
  const { t } = getT(importWords)
  const age = now - date.getTime()
  // The clocks of two computers differ.
  if (age < 0) return t('dedupJustNow')
  if (age < MINUTE) return t('dedupUnderAMinute')
  return formatAgo(age, locale)
}
