/*
 * Puts codes, token counts and times into words for the activity rows. Stages and check reasons go
 * through lookup tables with a general text for whatever is not listed. The time functions choose
 * their unit by size and leave the wording to the translated messages.
 */
import type { GenerationProgress } from '@bridge/namespaces/offline/hub'
import { getT, type MessageKey } from '@renderer/lib/i18n'
import { formatElapsed, joinLine } from '@renderer/lib/progress/progress-line'
import { formatTokenRate } from '@renderer/lib/progress/token-rate'
import { DAY, HOUR, MINUTE } from '@shared/time/durations'
import { activityWords } from './words'

type Key = MessageKey<typeof activityWords>

const STAGE_KEYS: Record<string, Key> = {
  converting: 'activityStageConverting',
  loading_models: 'activityStageLoadingModels',
  diarizing: 'activityStageDetectingSpeakers',
  aligning: 'activityStageAligning',
  finalizing: 'activityStageFinalizing',
  enriching: 'activityStageEnhancing',
}

/**
 * Codes are matched exactly. Being offline and having no user share one reason, and an unlisted or
 * missing code gets the general one.
 */
const CLOUD_CHECK_REASON_KEYS: Record<string, Key> = {
  OFFLINE: 'cloudImproveReasonOffline',
  NO_USER: 'cloudImproveReasonOffline',
  NO_AUDIO: 'cloudImproveReasonNoAudio',
  BUSY: 'cloudImproveReasonBusy',
  PRIVATE: 'cloudImproveReasonPrivate',
  UPLOAD_FAILED: 'cloudImproveReasonUpload',
  CLOUD_FAILED: 'cloudImproveReasonCloud',
  TIMED_OUT: 'cloudImproveReasonTimedOut',
}

export function stageLabel(stage: string | null): string {
  // A job with no stage yet, or with one the table lacks, is described as transcribing.
  return getT(activityWords).t(STAGE_KEYS[stage ?? ''] ?? 'activityStageTranscribing')
}

export function cloudCheckReasonKey(code: string | undefined): Key {
  return CLOUD_CHECK_REASON_KEYS[code ?? ''] ?? 'cloudImproveReasonOther'
}

/** The count covers thinking and writing, so that it never goes backwards between the two. */
export function describeEnrich(enrich: GenerationProgress, rate?: number | null): string {
  const { t } = getT(activityWords)
  // Each part is rounded before adding, so 120.4 thought and 30.3 response tokens give 150.
  const count = Math.round(enrich.thoughtTokens) + Math.round(enrich.responseTokens)
  const elapsed = formatElapsed(enrich.elapsedMs)
  if (count <= 0) return t('activityEnrichStarting', { elapsed })
  const phase = t(enrich.responseTokens > 0 ? 'activityEnrichWriting' : 'activityEnrichThinking', { count })
  // A missing, null or infinite rate is left out of the line, while a rate of 0 is still told.
  return joinLine(phase, typeof rate === 'number' && Number.isFinite(rate) && formatTokenRate(rate), elapsed)
}

export function formatRelativeAge(ageMs: number): string {
  const { t } = getT(activityWords)
  if (ageMs < MINUTE) return t('activityAgeJustNow')
  if (ageMs < HOUR) return t('activityAgeMinutes', { minutes: Math.floor(ageMs / MINUTE) })
  if (ageMs < DAY) return t('activityAgeHours', { hours: Math.floor(ageMs / HOUR) })
  // Yesterday means an age from 24 up to 48 hours, not the calendar day. At 50 hours the division
  // gives 2 days.
  return ageMs < 2 * DAY ? t('activityAgeYesterday') : t('activityAgeDays', { days: Math.floor(ageMs / DAY) })
}

export function formatEta(totalSeconds: number): string {
  const { t } = getT(activityWords)
  if (totalSeconds < 1) return t('activityEtaUnderSecond')
  // Rounding up comes before the split, so the seconds can never reach 60. 119.2 becomes 120,
  // which is 2 minutes and 0 seconds, told as minutes alone.
  const whole = Math.ceil(totalSeconds)
  const minutes = Math.floor(whole / 60)
  const seconds = whole % 60
  if (minutes === 0) return t('activityEtaSeconds', { seconds })
  return seconds === 0 ? t('activityEtaMinutes', { minutes }) : t('activityEtaMinutesSeconds', { minutes, seconds })
}
