import { formatDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import type { HeadingLine } from './lines'
import { libraryPageWords } from './words'

const PERIOD_WORDS = { today: 'libraryToday', yesterday: 'libraryYesterday', undated: 'libraryEarlier' } as const

export function PeriodHeading({ line: { period, date } }: { line: HeadingLine }) {
  const { t, locale } = useT(libraryPageWords)
  return (
    <h2 className="flex h-full items-baseline gap-2.5 px-3 pt-4.5 font-strong">
      {period === 'month' ? formatDate(date, 'month', locale) : t(PERIOD_WORDS[period])}
      {period !== 'month' && <span className="font-text text-small text-tx3">{formatDate(date, 'day', locale)}</span>}
    </h2>
  )
}
