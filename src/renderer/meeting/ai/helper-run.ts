/** What every run of an AI helper is given, and how it ends. */
import type { CloudAiRecordingRef } from '@renderer/lib/ai/cloud-ai-gate'
import type { Seconds } from '@shared/time/durations'

export interface RunOptions {
  /** The meeting as it was when the run began: it decides whether cloud AI may be asked. */
  recording: CloudAiRecordingRef
  /** A model picker's value. Any but an on-device one means the cloud. */
  modelId?: string
  signal?: AbortSignal
  /** For a caller that tells the person why there is no answer. */
  onFailure?(failure: HelperFailure): void
}

export type HelperFailure =
  | { problem: 'no-model' | 'no-consent' | 'paused' | 'unreachable' | 'failed' | 'aborted' }
  /** The service asks to wait. */
  | { problem: 'skipped'; reason: string; retryAfter?: Seconds }

export type HelperProblem = HelperFailure['problem']

export type HelperOutcome<Answer> =
  { answer: Answer; path: 'local' | 'cloud' } | ({ answer: null; path: 'none' } & HelperFailure)

export function failure(problem: Exclude<HelperProblem, 'skipped'>): HelperOutcome<never> {
  return { answer: null, path: 'none', problem }
}
