import { formatDate, parseDate, startOfDay } from '@renderer/lib/dates'
import { getT } from '@renderer/lib/i18n'
import { libraryWords } from './words'

/** When something is due. "Monday" counts from the day on which it was said, so that is named unless it is today. */
export function dueText(due: string | null, saidAt: unknown, now = new Date()): string {
  const { t, locale } = getT(libraryWords)
  const saidOn = parseDate(saidAt)
  const isDate = /\p{N}/u.test(due ?? '')
  if (!due || !saidOn || isDate || startOfDay(saidOn).getTime() === startOfDay(now).getTime()) return due ?? ''
  const style = saidOn.getFullYear() === now.getFullYear() ? 'day' : 'date'
  return t('libraryDueSaidOn', { due, day: formatDate(saidOn, style, locale) })
}
