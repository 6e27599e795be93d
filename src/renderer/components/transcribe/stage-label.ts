import { getT, type MessageKey } from '@renderer/lib/i18n'
import { importWords } from './words'

const STAGES_WITH_PERCENT: Record<string, MessageKey<typeof importWords>> = {
  converting: 'libStageConverting',
  diarizing: 'libStageDetectingSpeakers',
  aligning: 'libStageAligning',
}

const STAGES_WITHOUT_PERCENT: Record<string, MessageKey<typeof importWords>> = {
  loading_models: 'libStageLoadingModels',
  finalizing: 'libStageFinalizing',
  enriching: 'libStageWritingSummary',
}

export function offlineStageLabel(stage: string, percent: number): string {
  const key = STAGES_WITHOUT_PERCENT[stage] ?? STAGES_WITH_PERCENT[stage] ?? 'libStageTranscribingOffline'
  return getT(importWords).t(key, { percent: Math.round(percent) })
}

export function hasPercent(stage: string): boolean {
  return !(stage in STAGES_WITHOUT_PERCENT)
}
