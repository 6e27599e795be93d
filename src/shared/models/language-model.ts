/** What the language model on this computer reports, to the main process and to pages. */

export type LlmBackend = 'cuda' | 'vulkan' | 'metal' | 'cpu'
export type LlmBackendChoice = LlmBackend | 'auto'
export type EffectiveBackend = LlmBackend | 'cpu-fallback-no-devices' | 'unknown'

/** Where the model ran after its latest load. */
export interface EffectiveBackendSnapshot {
  settingBackend: LlmBackendChoice
  effectiveBackend: EffectiveBackend
  deviceNames: string[]
  gpuLayers: number
  vramMbDetected?: number
  vramSource: string
  mismatchReason?: string
  capturedAt: number
}

/** A load that failed for lack of memory. */
export interface LlmLoadFailure {
  at: number
  message: string
  /** Failures in a row with this signature. */
  consecutive: number
  /** Changes with the model, the context size and the back end. */
  signature: string
}

export interface LlmContextTruncationWarning {
  jobId: string
  promptTokens: number
  contextSize: number
  droppedTokens: number
}

/** The counts are running totals. */
export interface LlmGenerationProgress {
  thoughtTokens: number
  responseTokens: number
  thoughtBudget: number
  elapsedMs: number
}

export interface QueuePausedAnswer {
  paused: boolean
  reason: string | null
  detail?: string
  /** The answer will come from the processor, and so be slow. */
  cpuRouted: boolean
  /** The job waits for a transcription to end. */
  deferred?: true
}

export type LlmJobUpdate =
  | { type: 'enqueued' | 'position-changed'; position: number }
  | { type: 'running' | 'cancelling' | 'cancelled' | 'requeued' }
  | { type: 'progress'; chunk: string }
  | ({ type: 'generation-progress' } & LlmGenerationProgress)
  | { type: 'failed'; errorText: string }
  | { type: 'complete'; text: string; elapsedMs: number }

export type LlmJobUpdateEvent = { jobId: string; userId: string; source: string } & LlmJobUpdate
