/** The messages between the worker in which the language model runs and its parent. */
import { defineWorker } from '@node/processes/worker-protocol'
import * as z from 'zod'

const message = <Type extends string, Shape extends z.ZodRawShape>(type: Type, shape: Shape) =>
  z.object({ type: z.literal(type), ...shape })

const GPU_BACKENDS = ['cuda', 'vulkan', 'metal'] as const
const backend = z.enum([...GPU_BACKENDS, 'cpu'])
const backendChoice = z.enum([...backend.options, 'auto'])
const effectiveBackend = z.enum([...backend.options, 'cpu-fallback-no-devices', 'unknown'])
const cudaFailureStage = z.enum(['activate', 'binding', 'wrong_backend', 'no_devices', 'model_load', 'crash'])
const cudaBundle = z.object({ packageEntry: z.string(), binsDir: z.string() })
const jobId = z.string()
const deviceNames = z.array(z.string())

const loadInput = z.object({
  modelPath: z.string(),
  backend: backendChoice,
  cudaBundle: cudaBundle.optional(),
  gpuLayers: z.union([
    z.object({ kind: z.enum(['fit', 'cpu']) }),
    /** A number of layers that we worked out is an upper limit; one that the person set is exact. */
    z.object({ kind: z.literal('partial'), layers: z.number(), isLimit: z.boolean().optional() }),
  ]),
  /** The most threads. While other programs are busy the model takes fewer. */
  threadCount: z.number(),
  /** It always takes `threadCount`: the person set that number. */
  isThreadCountFixed: z.boolean().optional(),
  useMmap: z.boolean(),
  /** Absent means manual. */
  mmapChoice: z.enum(['auto', 'manual']).optional(),
  contextBudget: z.union([
    z.object({ kind: z.literal('fixed'), size: z.number() }),
    z.object({ kind: z.literal('auto'), max: z.number().optional() }),
  ]),
  /** The context, in tokens, that the VRAM plan aims for. */
  fitContextSize: z.number(),
  /** Absent means on. */
  warmupEnabled: z.boolean().optional(),
  /** VRAM to leave unspent. Only the worker knows whether its back end's free figure counts other programs. */
  vramFit: z.object({ reserveMb: z.number(), systemWideReserveMb: z.number() }).optional(),
})

const loadedOutput = z.object({
  /** `cached` in the reply to a repeated load. */
  backend: backendChoice.or(z.literal('cached')),
  effectiveBackend: effectiveBackend.or(z.literal('cached')),
  deviceNames,
  gpuLayers: z.number(),
  vramMb: z.number().optional(),
  vramSource: z.string(),
  mismatchReason: z.string().optional(),
  elapsedMs: z.number(),
})

/** An absent value is left to the binding's default. */
const sampling = z.object({
  /** Thought tokens count towards it. */
  maxTokens: z.number().optional(),
  temperature: z.number().optional(),
  topK: z.number().optional(),
  thoughtTokens: z.number().optional(),
})

const promptInput = sampling.extend({
  jobId,
  prompt: z.string(),
  system: z.string().optional(),
  /** The only part of `prompt` that may be shortened to fit the context. */
  transcriptRange: z.object({ start: z.number(), end: z.number() }).optional(),
})

const contextFigures = z.object({
  jobId,
  promptTokens: z.number(),
  contextTokens: z.number(),
  usableTokens: z.number(),
  droppedTokens: z.number(),
  truncated: z.boolean(),
  backend: effectiveBackend,
  gpuLayers: z.number(),
  totalLayers: z.number(),
})

const bindingProbeInput = z.object({ backend, cudaBundle: cudaBundle.optional() })

const bindingProbeResult = z.object({
  ok: z.boolean(),
  backend,
  /** What was loaded: false for the processor, null when loading threw. */
  gpu: z.literal([...GPU_BACKENDS, false, null]),
  deviceNames,
  stage: cudaFailureStage.optional(),
  error: z.string().optional(),
  elapsedMs: z.number(),
})

const backendProbeInput = bindingProbeInput.extend({
  modelPath: z.string(),
  promptTokens: z.number().optional(),
  contextSize: z.number().optional(),
})

const backendProbeResult = z.object({
  ok: z.boolean(),
  backend,
  code: z.enum(['no_devices', 'load_failed', 'prefill_failed', 'generation_failed']).optional(),
  error: z.string().optional(),
  deviceNames,
  loadMs: z.number().optional(),
  warmPrefillTokensPerSec: z.number().optional(),
})

const requests = z.discriminatedUnion('type', [
  message('load', { payload: loadInput }),
  message('prompt', { payload: promptInput }),
  message('cancel', { jobId }),
  message('gpuYield', { yieldUntilMs: z.number() }),
  message('measure', { requestId: z.string(), texts: z.array(z.string()) }),
  message('dispose', {}),
  message('probeBinding', { payload: bindingProbeInput }),
  message('probeBackend', { payload: backendProbeInput }),
])

/** A prompt gets `contextUsage` first and ends with one `done` or `error`. An `error` without a job is a failed load. */
const replies = z.discriminatedUnion('type', [
  message('loaded', { payload: loadedOutput }),
  message('contextUsage', { payload: contextFigures }),
  message('contextTruncation', {
    payload: z.object({ jobId, promptTokens: z.number(), contextSize: z.number(), droppedTokens: z.number() }),
  }),
  message('chunk', { jobId, text: z.string() }),
  message('genProgress', { payload: z.object({ jobId, thoughtTokens: z.number(), responseTokens: z.number() }) }),
  message('done', {
    jobId,
    text: z.string(),
    loopStopped: z.object({ periodLines: z.number(), repeats: z.number() }).optional(),
  }),
  message('measured', {
    requestId: z.string(),
    contextTokens: z.number(),
    counts: z.array(z.number()),
    error: z.string().optional(),
  }),
  message('disposed', {}),
  message('bindingProbeResult', { payload: bindingProbeResult }),
  message('backendProbeResult', { payload: backendProbeResult }),
  message('error', { message: z.string(), jobId: jobId.optional(), stage: cudaFailureStage.optional() }),
])

export const llmWorker = defineWorker({ name: 'llm', requests, replies })

export type LlmWorkerInbound = z.infer<typeof requests>
export type LlmWorkerOutbound = z.infer<typeof replies>
export type LlmLoadInput = z.infer<typeof loadInput>
export type LlmLoadedOutput = z.infer<typeof loadedOutput>
export type LlmContextBudget = LlmLoadInput['contextBudget']
export type LlmSampling = z.infer<typeof sampling>
export type LlmPromptInput = z.infer<typeof promptInput>
export type LlmContextFigures = z.infer<typeof contextFigures>
export type LlmCudaBundleSpec = z.infer<typeof cudaBundle>
export type LlmCudaFailureStage = z.infer<typeof cudaFailureStage>
export type LlmBindingProbeInput = z.infer<typeof bindingProbeInput>
export type LlmBindingProbeResult = z.infer<typeof bindingProbeResult>
export type LlmBackendProbeInput = z.infer<typeof backendProbeInput>
export type LlmBackendProbeResult = z.infer<typeof backendProbeResult>

/** A load on the NVIDIA bundle failed because of CUDA, so another back end may still work. */
export class CudaUnavailableError extends Error {
  override name = 'CudaUnavailableError'

  constructor(
    readonly stage: LlmCudaFailureStage,
    message: string,
  ) {
    super(message)
  }
}
