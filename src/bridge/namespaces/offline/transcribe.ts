import { planned, push } from '../../operations'

export interface LocalLlmRunRequest {
  llmModelId: string
  op: 'complete' | 'enhance' | 'ask' | 'refine'
  transcript?: string
  question?: string
  prompt?: string
  system?: string
  jobId?: string
  runBudgetMs?: number
  priority?: 'background' | 'question' | 'summary'
}

export type LocalLlmRunResult =
  { ok: true; text: string; elapsedMs: number } | { ok: false; error: string; timedOut?: boolean }

export const offlineTranscribe = {
  llmCancel: planned.request<(jobId: string) => boolean>('offline:llm:cancel'),
  llmWarmup: planned.request('offline:llm:warmup'),
  llmGpuProbe: planned.request('offline:llm:gpu-probe'),
  llmIsLoaded: planned.request('offline:llm:is-loaded'),
  llmQueuePaused: planned.request('offline:llm:queue-paused'),
  onLlmChunk: push.disposer<[piece: { chunk: string; jobId: string }]>('offline:llm:chunk'),
  onLlmQueueEvent: push.disposer('offline:llm:queue-event'),
  onLlmContextTruncation: push.replace('offline:llm:context-truncation'),
  llmRun: planned.request<(job: LocalLlmRunRequest) => LocalLlmRunResult>('offline:llm:run'),
  llmTest: planned.request('offline:llm:test'),
  llmEffectiveBackend: planned.request('offline:llm:effective-backend'),
  llmLastLoadFailure: planned.request('offline:llm:last-load-failure'),
  start: planned.request('offline:transcribe:start'),
  testFixture: planned.request('offline:transcribe:test-fixture'),
  onProgress: push.replace('offline:transcribe:progress'),
  onComplete: push.replace('offline:transcribe:complete'),
}
