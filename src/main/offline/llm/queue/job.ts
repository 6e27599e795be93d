/** What the callers of the queue, and its worker, give and get. */
import type { LlmGenerationProgress } from '@shared/models/language-model'
import type { LlmContextUsage, LlmJobOwner, LlmJobPayload, LlmJobSource } from '@shared/models/llm-job'
import type { Milliseconds } from '@shared/time/durations'

export interface LlmJobRequest {
  /** For work on a recording: its owner, who need not be signed in. */
  userId: LlmJobOwner
  source: LlmJobSource
  payload: LlmJobPayload
  /** Used when it is well-formed and free, so that a page can cancel a job before its first event. */
  jobId?: string
}

export interface AwaitedLlmJobRequest extends LlmJobRequest {
  abortSignal?: AbortSignal
  /** Fails a job that has waited this long behind a stuck one. 0 waits without a limit. */
  pendingTimeoutMs?: number
  /** Called before any event of the job. */
  onJobId?(jobId: string): void
  /** Each piece of the answer as it is written. */
  onToken?(chunk: string): void
  onGenerationProgress?(progress: LlmGenerationProgress): void
}

/** How long a file transcription lets the running job go on before it takes the model away. */
export interface JobPatience {
  atMostMs: Milliseconds
  /** Of the file. */
  signal: AbortSignal
}

/** The `error` of a job that was cancelled is `CANCELLED`. */
export type LlmJobResult =
  { ok: true; text: string; elapsedMs: number; jobId: string } | { ok: false; error: string; jobId: string }

/** One answer of the model, and what it was asked. A long transcript takes many. */
export interface WrittenAnswer {
  system?: string
  prompt?: string
  text: string
}

export interface LlmQueueWorkerParams extends Required<LlmJobRequest> {
  abortSignal: AbortSignal
  /** In order, also those of earlier runs that were interrupted. The worker adds to it. */
  written: WrittenAnswer[]
  onToken(chunk: string): void
  onGenerationProgress(progress: LlmGenerationProgress): void
  onContextUsage(usage: LlmContextUsage): void
  /** For a transcript that is read in parts: 0 to 100. */
  onPartsProgress(percent: number): void
}

/** After an abort it rejects with a message that contains "aborted". */
export type LlmQueueWorker = (params: LlmQueueWorkerParams) => Promise<{ text: string; elapsedMs: number }>
