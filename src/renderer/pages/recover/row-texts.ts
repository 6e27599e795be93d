import { formatDate } from '@renderer/lib/dates'
import type { Translator } from '@renderer/lib/i18n'
import type { Recoverable } from '@renderer/meeting/recovery/recoverables'
import type { SavedTurn } from '@renderer/meeting/save/input'
import { isNonEmptyText } from '@shared/json'
import { DAY } from '@shared/time/durations'
import type { recoverWords } from './words'

const TRANSCRIPT_SNIPPET_MAX_CHARS = 150
export const TEST_RECORDING = { seconds: 5, bytes: 100 * 1024 }

/** Clips of somebody who tried the recorder out. One of unknown length, or with notes, never counts as one. */
export function selectTestRecordings(rows: readonly Recoverable[]): Recoverable[] {
  return rows.filter(({ estimatedDurationSec: seconds, sizeBytes, hasNotes }) => {
    const isShort = seconds !== null && seconds <= TEST_RECORDING.seconds
    return isShort && sizeBytes !== null && sizeBytes <= TEST_RECORDING.bytes && !hasNotes
  })
}

export function buildTranscriptSnippet(turns: readonly Pick<SavedTurn, 'text'>[]): string | null {
  const text = turns
    .map((turn) => turn.text.trim())
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()
  if (text.length <= TRANSCRIPT_SNIPPET_MAX_CHARS) return text || null
  return `${text.slice(0, TRANSCRIPT_SNIPPET_MAX_CHARS - 1).trimEnd()}…`
}

export function countDistinctSpeakers(turns: readonly { speaker?: string }[]): number {
  return new Set(turns.map(({ speaker }) => speaker?.trim()).filter(isNonEmptyText)).size
}

export function shortSessionId(id: string): string {
  return id.length <= 12 ? id : `${id.slice(0, 8)}…${id.slice(-4)}`
}

export function humanizeRecordedAt(
  createdAtMs: number,
  { t, locale }: Pick<Translator<typeof recoverWords>, 't' | 'locale'>,
  now: number,
): string {
  if (!Number.isFinite(createdAtMs)) return t('recoverDateUnknown')
  const midnightOf = (time: number) => new Date(time).setHours(0, 0, 0, 0)
  const daysAgo = Math.round((midnightOf(now) - midnightOf(createdAtMs)) / DAY)
  const time = formatDate(createdAtMs, 'time', locale)
  if (daysAgo === 0) return t('recoverDateToday', { time })
  if (daysAgo === 1) return t('recoverDateYesterday', { time })
  if (daysAgo > 1 && daysAgo < 7) return t('recoverDateDaysAgo', { count: daysAgo })
  if (daysAgo >= 7 && daysAgo < 14) {
    return t('recoverDateLastWeekday', { weekday: formatDate(createdAtMs, 'weekdayName', locale) })
  }
  const isThisYear = new Date(createdAtMs).getFullYear() === new Date(now).getFullYear()
  return isThisYear ? `${formatDate(createdAtMs, 'day', locale)} ${time}` : formatDate(createdAtMs, 'date', locale)
}
