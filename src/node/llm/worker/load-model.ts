import { readOwnCpuMs, watchFreeCores } from '@node/free-cores'
import { createLogger, type Logger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { EffectiveBackend } from '@shared/models/language-model'
import {
  type ChatWrapper,
  GgufInsights,
  InsufficientMemoryError,
  type Llama,
  type LlamaContext,
  type LlamaModel,
  readGgufFileInfo,
  resolveChatWrapper,
} from 'node-llama-cpp'
import { CudaUnavailableError, type LlmLoadedOutput, type LlmLoadInput } from '../protocol'
import { BYTES_PER_MIB, SYSTEM_GRAPHICS_RESERVE_MB } from '../vram'
import { findMismatch, listDevices, openBinding } from './binding'
import { type ContextFitPlan, planContextFit } from './context-fit-planner'
import {
  contextBudgetToCreateOption,
  MIN_USABLE_CONTEXT_TOKENS,
  resolveGpuLayersOption,
  resolveLoadReadMode,
  withUsableContextFloor,
} from './load-options'
import { decode, fillerTokens, withSequence } from './sequence'
import { ModelThreads } from './threads'

const log = createLogger('llm-worker')

/** Jobs run one at a time. */
const CONTEXT_SEQUENCES = 1

interface Resources {
  llama: Llama
  model: LlamaModel
  context: LlamaContext
}

export interface LoadedModel extends Resources {
  /** Working out a model's chat format takes a third of a second, so all prompts share it. */
  chatWrapper: ChatWrapper
  /** Null when the person has set their number. */
  threads: ModelThreads | null
  output: LlmLoadedOutput & { effectiveBackend: EffectiveBackend }
}

const WARMUP_PROMPT_TOKENS = 128
const WARMUP_DECODE_TOKENS = 2

/** When it throws, everything that it had created is released. */
export async function loadModel(input: LlmLoadInput): Promise<LoadedModel> {
  const startedAt = performance.now()
  const countFreeCores = watchFreeCores(readOwnCpuMs)
  const llama = await openBinding(input)
  try {
    const deviceNames = await listDevices(llama)
    const mismatch = findMismatch(input.backend, llama.gpu, deviceNames)
    if (mismatch && input.cudaBundle) throw new CudaUnavailableError(mismatch.stage, mismatch.reason)

    const hasGpu = llama.gpu !== false && deviceNames.length > 0
    const effectiveBackend = llama.gpu && !hasGpu ? 'cpu-fallback-no-devices' : llama.gpu || 'cpu'
    const { model, context } = await createContext(llama, hasGpu ? input : { ...input, gpuLayers: { kind: 'cpu' } })
    const threads = input.isThreadCountFixed ? null : new ModelThreads(llama, input.threadCount, countFreeCores)
    if (shouldRunLoadWarmup(input.warmupEnabled, effectiveBackend)) await runLoadWarmup(model, context, log)

    const vramMb = hasGpu ? Math.round((await llama.getVramState()).total / BYTES_PER_MIB) : undefined
    const output: LoadedModel['output'] = {
      backend: input.backend,
      effectiveBackend,
      deviceNames,
      gpuLayers: hasGpu ? model.gpuLayers : 0,
      vramMb,
      vramSource: hasGpu ? 'llama.cpp' : 'none',
      mismatchReason: mismatch?.reason,
      elapsedMs: Math.round(performance.now() - startedAt),
    }
    return { llama, model, context, threads, chatWrapper: resolveChatWrapper(model), output }
  } catch (error) {
    await release({ llama })
    throw toLoadError(error, input)
  }
}

/** A part that fails to dispose does not keep the others. The binding also disposes the models that it loaded. */
export async function release({ context, model, llama }: Partial<Resources>): Promise<void> {
  for (const resource of [context, model, llama]) {
    await resource?.dispose().catch((error: unknown) => log.warn('dispose failed:', error))
  }
}

async function createContext(llama: Llama, input: LlmLoadInput): Promise<Omit<Resources, 'llama'>> {
  const plan = input.gpuLayers.kind === 'cpu' ? null : await planAgainstVram(llama, input)
  const isFullOffload = plan?.fits === true && plan.gpuLayers === undefined
  const { useMmap, reason } = resolveLoadReadMode(input, isFullOffload)
  log.info(`${plan?.detail ?? 'no layer goes to the GPU'}; ${reason}`)

  const gpuLayers = resolveGpuLayersOption(input.gpuLayers, plan)
  const model = await llama.loadModel({ modelPath: input.modelPath, gpuLayers, useMmap })
  // Without a ceiling the binding takes all the memory that it may, and the computer starts to swap.
  const size = contextBudgetToCreateOption(input.contextBudget, plan?.perSeqTokens || input.fitContextSize)
  const context = await model.createContext({
    contextSize: withUsableContextFloor(size, model.trainContextSize) ?? size,
    sequences: CONTEXT_SEQUENCES,
    threads: input.threadCount,
  })
  return { model, context }
}

async function planAgainstVram(llama: Llama, input: LlmLoadInput): Promise<ContextFitPlan> {
  const insights = await GgufInsights.from(await readGgufFileInfo(input.modelPath, { sourceType: 'filesystem' }), llama)
  const { totalLayers, trainContextSize } = insights
  const sequences = CONTEXT_SEQUENCES
  const estimateWeightsVramBytes = async (gpuLayers: number) =>
    (await insights.estimateModelResourceRequirementsV2({ gpuLayers })).gpuVram
  // Only CUDA's free figure counts what other programs hold.
  const reserveMb = llama.gpu === 'cuda' ? input.vramFit?.systemWideReserveMb : input.vramFit?.reserveMb

  return planContextFit({
    freeVramBytes: (await llama.getVramState()).free,
    reserveBytes: (reserveMb ?? SYSTEM_GRAPHICS_RESERVE_MB) * BYTES_PER_MIB,
    weightsVramBytes: await estimateWeightsVramBytes(totalLayers),
    requestedPerSeqTokens: input.fitContextSize,
    // A smaller plan would be raised to the floor afterwards, and then not fit.
    minPerSeqTokens: input.contextBudget.kind === 'fixed' ? input.contextBudget.size : MIN_USABLE_CONTEXT_TOKENS,
    sequences,
    trainContextSize,
    totalLayers,
    estimateWeightsVramBytes,
    estimateContextVramBytes: async (contextSize) =>
      (await insights.estimateContextResourceRequirementsV2({ contextSize, modelGpuLayers: totalLayers, sequences }))
        .gpuVram,
  })
}

function toLoadError(error: unknown, input: LlmLoadInput): Error {
  if (error instanceof CudaUnavailableError) return error
  // Only the message reaches the parent, and the binding's own does not say what kind of error it is.
  const message = `${error instanceof InsufficientMemoryError ? 'insufficient memory: ' : ''}${errorMessage(error)}`
  return input.cudaBundle ? new CudaUnavailableError('model_load', message) : new Error(message)
}

function shouldRunLoadWarmup(isEnabled: boolean | undefined, backend: EffectiveBackend): boolean {
  return isEnabled !== false && backend !== 'cpu' && backend !== 'cpu-fallback-no-devices'
}

/**
 * A graphics back end compiles its programs on first use. Doing that at load keeps it out of the first answer.
 * Never throws, and leaves nothing in the context.
 */
async function runLoadWarmup(model: LlamaModel, context: LlamaContext, log: Logger): Promise<void> {
  try {
    const tokens = fillerTokens(model, WARMUP_PROMPT_TOKENS)
    await withSequence(context, (sequence) => decode(sequence, tokens, WARMUP_DECODE_TOKENS))
    log.info('GPU warm-up complete')
  } catch (error) {
    log.warn(`GPU warm-up failed: ${errorMessage(error)}`)
  }
}
