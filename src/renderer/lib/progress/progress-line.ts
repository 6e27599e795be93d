import { formatDurationSec } from '@renderer/lib/dates'
import { getT } from '@renderer/lib/i18n'
import { MINUTE, SECOND } from '@shared/time/durations'
import { estimateTranscriptionEta, type ProgressSample } from './estimate'
import { progressWords } from './words'

interface Progress {
  label: string
  percent?: number | null
  samples: readonly ProgressSample[]
  now: number
}

/** The remaining time once there is evidence for one, the elapsed time before that, a note when the beats stop. */
export function describeTranscriptionProgress({ label, percent, samples, now }: Progress): string {
  const { t } = getT(progressWords)
  const hasPercent = typeof percent === 'number' && Number.isFinite(percent)
  const head = hasPercent ? t('activityStagePercent', { label, percent: Math.round(percent) }) : label
  const eta = estimateTranscriptionEta(samples, now)
  if (eta.kind === 'estimate') return joinLine(head, formatTimeRemaining(eta.remainingMs))
  if (eta.kind === 'stalled') return joinLine(head, formatNoProgress(eta.sinceMs))
  return joinLine(head, samples[0] && formatElapsed(now - samples[0].at))
}

export function joinLine(...parts: (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' · ')
}

/** The longer the wait, the coarser the figure, so that the line does not flicker between near guesses. */
export function formatTimeRemaining(ms: number): string {
  const { t } = getT(progressWords)
  if (ms < 45 * SECOND) return t('activityTxEtaUnderMinute')
  const total = ms / MINUTE
  if (total < 10) return t('activityTxEtaMinutes', { minutes: Math.round(total) })
  if (total < 60) return t('activityTxEtaMinutes', { minutes: roundTo(5, total) })
  const rounded = roundTo(10, total)
  const hours = Math.floor(rounded / 60)
  const minutes = rounded % 60
  return minutes === 0 ? t('activityTxEtaHours', { hours }) : t('activityTxEtaHoursMinutes', { hours, minutes })
}

/** Rounded down: it never overstates the wait. */
export function formatNoProgress(ms: number): string {
  const { t } = getT(progressWords)
  if (ms < MINUTE) return t('activityNoProgressSeconds', { seconds: Math.max(1, Math.floor(ms / SECOND)) })
  return t('activityNoProgressMinutes', { minutes: Math.floor(ms / MINUTE) })
}

export function formatElapsed(ms: number): string {
  return formatDurationSec(ms / SECOND)
}

function roundTo(step: number, value: number): number {
  return Math.round(value / step) * step
}
