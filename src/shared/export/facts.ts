/** When a recording was made and how long it is, as a reader elsewhere needs it. */
import { safeLocale } from '../messages/locale'
import type { Seconds } from '../time/durations'
import type { TranscriptContentForExport } from './content'
import { ENGLISH } from './wording'

/** "12 March 2026" in the locale's order. Null without a valid date. */
export function formatRecapDate(date: unknown, locale: string): string | null {
  const time = new Date(typeof date === 'string' || date instanceof Date ? date : Number.NaN)
  if (Number.isNaN(time.getTime())) return null
  const style = { day: 'numeric', month: 'long', year: 'numeric' } as const
  return new Intl.DateTimeFormat(safeLocale(locale), style).format(time)
}

/** "45 min", "2 hr", "1 hr 5 min". Null for no length. */
export function formatRecapDuration(duration: Seconds | null | undefined, locale: string): string | null {
  if (!duration || !Number.isFinite(duration) || duration < 0) return null
  const minutes = Math.max(1, Math.round(duration / 60))
  const write = (value: number, unit: 'hour' | 'minute') =>
    value > 0
      ? new Intl.NumberFormat(safeLocale(locale), { style: 'unit', unit, unitDisplay: 'short' }).format(value)
      : ''
  return `${write(Math.floor(minutes / 60), 'hour')} ${write(minutes % 60, 'minute')}`.trim()
}

/** The date and the length, as far as they are known. */
export function factsOf({ date, duration, wording = ENGLISH }: TranscriptContentForExport): string[] {
  const facts = [formatRecapDate(date, wording.locale), formatRecapDuration(duration, wording.locale)]
  return facts.filter((fact) => fact !== null)
}
