/** Why the on-device model gave no answer, in a few plain words. Each reason classifies as itself. */
import { desktop } from '@renderer/lib/desktop'

export const LOCAL_AI_PAUSED_BY_RECORDING_HUMAN = 'on-device AI paused while recording locally'
export const HELPERS_WOULD_USE_CLOUD = 'AI helpers would use cloud'
export const NO_MODEL_INSTALLED = 'no model installed'
const ENGINE_ERROR = 'engine error'

/** The first match wins: a load that timed out is a failure to load. */
const REASONS = [
  [LOCAL_AI_PAUSED_BY_RECORDING_HUMAN, /paused while (local recording|recording locally)/i],
  [HELPERS_WOULD_USE_CLOUD, /helpers would use cloud/i],
  ['not enough VRAM', /not enough (vram|memory)|insufficient ?memory|out of memory|failed to (allocate|fit)|oom/i],
  [NO_MODEL_INSTALLED, /not ready|no ready|no model|model not found|no local llm|model_(not_)?ready/i],
  [
    'on-device model could not finish loading',
    /(did|could) not finish loading|workerloadtimeouterror|failed to load|load timed out|ensureloaded/i,
  ],
  ['on-device AI timed out', /timeout|timed out/i],
  ['on-device AI was interrupted', /cancel|abort|interrupted/i],
] as const

export type LocalAiFailureReason = (typeof REASONS)[number][0] | typeof ENGINE_ERROR

export function classifyLocalAiFailureReason(error: string | null | undefined): LocalAiFailureReason {
  return REASONS.find(([, pattern]) => pattern.test(error ?? ''))?.[0] ?? ENGINE_ERROR
}

/** When the run's own error tells nothing, the last failure to load the model may. Never rejects. */
export async function resolveLocalAiFailureReason(runError?: string | null): Promise<LocalAiFailureReason> {
  const reason = classifyLocalAiFailureReason(runError)
  if (reason !== ENGINE_ERROR) return reason
  const loadFailure = await desktop.offline.transcribe.llmLastLoadFailure().catch(() => null)
  return classifyLocalAiFailureReason(loadFailure?.message)
}
