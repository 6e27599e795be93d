/*
 * Declares the channels for the language model and for direct transcription, and joins them into
 * one object for pages. A language model job replies with its whole text or a failure, and the
 * chunks that are pushed carry a `jobId` by which a listener sorts them. Direct transcription
 * differs: its request replies only with whether the file was accepted, and progress and result
 * follow as pushes, also matched by `jobId`.
 */
import type { GpuProbeResult } from '@shared/models/gpu'
import type {
  EffectiveBackendSnapshot,
  LlmContextTruncationWarning,
  LlmJobUpdateEvent,
  LlmLoadFailure,
  QueuePausedAnswer,
} from '@shared/models/language-model'
import type { TranscriptSegment } from '@shared/recordings/transcript'
import type * as z from 'zod'
import { push, request } from '../../operations'
import type * as jobSchemas from '../../schemas/llm-queue'
import type * as fileSchemas from '../../schemas/transcription-jobs'

/**
 * Derived from the schema, so a change there changes what callers may send. The schema import is
 * type-only and adds no validation code here.
 */
export type LocalLlmRunRequest = z.infer<typeof jobSchemas.runRequest>

/**
 * Failure comes as a value, so check `ok` before reading `text`. `timedOut` sets a timeout apart
 * from other errors.
 */
export type LocalLlmRunResult =
  { ok: true; text: string; elapsedMs: number } | { ok: false; error: string; timedOut?: boolean }

export type LlmWarmupResult =
  { ok: true; elapsedMs: number; skipped?: true } | { ok: false; error: string; elapsedMs?: number }

/**
 * `loaded` alone doesn't say that the wanted model is the one in memory. With `modelPath` "a" and
 * `wantedPath` "b", `loaded` can be true while a different model is held, so compare the paths
 * too.
 */
export interface LlmLoadedState {
  loaded: boolean
  /** A job is generating. */
  active: boolean
  modelPath: string | null
  /** The file of the model that was asked about. */
  wantedPath: string | null
}

export type LlmEffectiveBackendResult =
  { ok: true; snapshot: EffectiveBackendSnapshot } | { ok: false; code: 'not_loaded' }

export type LlmGpuProbeReply = { ok: true; result: GpuProbeResult } | { ok: false; error: string }

/** The language model itself. Three areas serve `offlineTranscribe`, so it is declared in three groups. */
export const llmRuntime = {
  llmWarmup: request<(model: { llmModelId: string }) => LlmWarmupResult>('offline:llm:warmup'),
  llmGpuProbe: request<() => LlmGpuProbeReply>('offline:llm:gpu-probe'),
  llmIsLoaded: request<(model?: { llmModelId?: string }) => LlmLoadedState>('offline:llm:is-loaded'),
  llmEffectiveBackend: request<() => LlmEffectiveBackendResult>('offline:llm:effective-backend'),
  llmLastLoadFailure: request<() => LlmLoadFailure | null>('offline:llm:last-load-failure'),
  onLlmContextTruncation: push.replace<[warning: LlmContextTruncationWarning]>('offline:llm:context-truncation'),
}

/** The jobs of the language model. */
export const llmQueue = {
  llmRun: request<(job: LocalLlmRunRequest) => LocalLlmRunResult>('offline:llm:run'),
  llmTest: request<(llmModelId: string, jobId?: string) => LocalLlmRunResult>('offline:llm:test'),
  llmCancel: request<(job: string | { jobId: string }) => boolean>('offline:llm:cancel'),
  llmQueuePaused: request<(model?: { llmModelId?: string }) => QueuePausedAnswer>('offline:llm:queue-paused'),
  onLlmChunk: push.disposer<[piece: { chunk: string; jobId: string }]>('offline:llm:chunk'),
  onLlmQueueEvent: push.disposer<[event: LlmJobUpdateEvent]>('offline:llm:queue-event'),
}

export type TranscriptionStage = 'loading_models' | 'transcribing' | 'diarizing' | 'aligning' | 'finalizing'

export interface TranscriptionProgressEvent {
  jobId: string
  stage: TranscriptionStage
  percent: number
  /**
   * The type admits only the literal 0, so this can't show how far the job is; use `percent` and
   * `stage`.
   */
  segmentsSoFar: 0
}

export interface TranscriptionResult {
  jobId: string
  language: string
  duration_seconds: number
  /**
   * The intersection makes `speaker` and `words` required on these segments, so readers needn't
   * handle a missing key.
   */
  segments: (TranscriptSegment & Required<Pick<TranscriptSegment, 'speaker' | 'words'>>)[]
}

export type ModelTestResult =
  | { ok: true; text: string; elapsedMs: number; audioPath: string; modelPath: string }
  | { ok: false; error: string; elapsedMs?: number }

/** Transcription outside the queue of files. */
export const directTranscription = {
  /** The outcome arrives only as pushes. */
  start:
    request<(file: z.infer<typeof fileSchemas.directRequest>) => { accepted: boolean }>('offline:transcribe:start'),
  testFixture: request<(model: z.infer<typeof fileSchemas.modelTest>) => ModelTestResult>(
    'offline:transcribe:test-fixture',
  ),
  onProgress: push.replace<[event: TranscriptionProgressEvent]>('offline:transcribe:progress'),
  onComplete: push.replace<[result: TranscriptionResult]>('offline:transcribe:complete'),
}

/**
 * A later spread silently replaces an earlier key: if two groups both had `start`, the one from
 * `directTranscription` would win. Keep names distinct across the groups.
 */
export const offlineTranscribe = { ...llmRuntime, ...llmQueue, ...directTranscription }
