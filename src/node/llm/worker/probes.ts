/** Trials of one back end. Each runs in a worker of its own, which the parent ends afterwards. */
import { availableParallelism } from 'node:os'
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import {
  CudaUnavailableError,
  type LlmBackendProbeInput,
  type LlmBackendProbeResult,
  type LlmBindingProbeInput,
  type LlmBindingProbeResult,
} from '../protocol'
import { findMismatch, listDevices, openBinding } from './binding'
import { type LoadedModel, loadModel, release } from './load-model'
import { decode, fillerTokens, withSequence } from './sequence'

const BACKEND_PROBE_DEFAULT_PROMPT_TOKENS = 1024
/**
 * Has room for the default prompt of 1024 tokens and the few that are generated after it.
 */
const BACKEND_PROBE_DEFAULT_CONTEXT_SIZE = 2048
const BACKEND_PROBE_DECODE_TOKENS = 4

/**
 * What the trial itself finds out; `probeBackend` adds the back end and the device names.
 */
type Measurement = Omit<LlmBackendProbeResult, 'backend' | 'deviceNames'>

/**
 * Opens the binding without loading a model. A binding that opens but does not match the requested
 * back end also gives `ok: false`, though with the `gpu` it reported.
 */
export async function probeBinding(input: LlmBindingProbeInput): Promise<LlmBindingProbeResult> {
  const { backend, cudaBundle } = input
  const startedAt = performance.now()
  try {
    const llama = await openBinding(input)
    const deviceNames = await listDevices(llama)
    const mismatch = findMismatch(backend, llama.gpu, deviceNames)
    // The stage is passed on only when a CUDA bundle was given; the reason is passed on in either
    // case.
    const failure = { stage: cudaBundle && mismatch?.stage, error: mismatch?.reason }
    return {
      ok: !mismatch,
      backend,
      gpu: llama.gpu,
      deviceNames,
      ...failure,
      elapsedMs: Math.round(performance.now() - startedAt),
    }
  } catch (error) {
    const failure = {
      stage: error instanceof CudaUnavailableError ? error.stage : undefined,
      error: errorMessage(error),
    }
    // Here `gpu: null` tells that opening the binding or listing its devices threw, so there is
    // nothing to report about the card.
    return {
      ok: false,
      backend,
      gpu: null,
      deviceNames: [],
      ...failure,
      elapsedMs: Math.round(performance.now() - startedAt),
    }
  }
}

/**
 * Loads the model, times the reading of a prompt, then checks that tokens can be generated. Each
 * failure of the load comes back as a result with a code.
 */
export async function probeBackend(input: LlmBackendProbeInput): Promise<LlmBackendProbeResult> {
  const { backend, promptTokens = BACKEND_PROBE_DEFAULT_PROMPT_TOKENS } = input
  let loaded: LoadedModel
  try {
    loaded = await loadForProbe(input)
  } catch (error) {
    const code = error instanceof CudaUnavailableError && error.stage === 'no_devices' ? 'no_devices' : 'load_failed'
    return { ok: false, backend, code, error: errorMessage(error), deviceNames: [] }
  }
  const { deviceNames, elapsedMs, mismatchReason } = loaded.output
  // With a mismatch the figures would belong to other hardware than was asked for, so nothing is
  // measured.
  const measurement: Measurement = mismatchReason
    ? { ok: false, code: 'no_devices', error: mismatchReason }
    : await measurePrefill(loaded, promptTokens)
  await release(loaded)
  return { ...measurement, backend, deviceNames, loadMs: elapsedMs }
}

/**
 * The fields after the spread win over the input. The fixed budget and the fit size are the same
 * number, so layers are fitted for the context that is created. Half of the cores, rounded up, are
 * used: 7 give 4.
 */
function loadForProbe({ contextSize = BACKEND_PROBE_DEFAULT_CONTEXT_SIZE, ...input }: LlmBackendProbeInput) {
  return loadModel({
    ...input,
    gpuLayers: { kind: 'fit' },
    threadCount: Math.ceil(availableParallelism() / 2),
    useMmap: true,
    contextBudget: { kind: 'fixed', size: contextSize },
    fitContextSize: contextSize,
  })
}

/** The load has warmed the back end up. */
function measurePrefill({ model, context }: LoadedModel, promptTokens: number): Promise<Measurement> {
  return withSequence(context, async (sequence) => {
    const tokens = fillerTokens(model, promptTokens)
    // Names the step in progress, so the catch below can tell which one failed. It moves on once
    // the prompt has been read.
    let code: Measurement['code'] = 'prefill_failed'
    try {
      const startedAt = performance.now()
      await sequence.evaluateWithoutGeneratingNewTokens(tokens)
      // Tokens per second from a time in milliseconds: 1024 tokens in 512 ms give 2000.
      const warmPrefillTokensPerSec = (tokens.length * SECOND) / (performance.now() - startedAt)
      code = 'generation_failed'
      // One token is enough to start from. An end token counts as well, so 0 means that the model
      // gave nothing at all.
      if ((await decode(sequence, tokens.slice(0, 1), BACKEND_PROBE_DECODE_TOKENS)) === 0)
        throw new Error('no token came')
      return { ok: true, warmPrefillTokensPerSec }
    } catch (error) {
      return { ok: false, code, error: errorMessage(error) }
    }
  })
}
