/** Loads a model before it is needed. */
import type { LlmWarmupResult } from '@bridge/namespaces/offline/transcribe'
import { createLogger } from '@node/log'
import { errorCode, errorMessage } from '@shared/errors'
import type { LlmServiceSlot } from './service/slot'
import type { PlacementReaders } from './sharing/readers'

const log = createLogger('offline:llm:warmup')
const bootLog = createLogger('boot-warm-llm')

/**
 * A skip counts as success, since a warm-up is only a head start and a later job can still load
 * the model.
 */
const SKIPPED = { ok: true, elapsedMs: 0, skipped: true } as const

/** Never rejects, and never interrupts other work. */
export async function warmUp(
  slot: LlmServiceSlot,
  readers: PlacementReaders,
  modelId: string,
): Promise<LlmWarmupResult> {
  if (readers.isLocalTranscriptionActive()) {
    log.info('skipped: a local transcription is running; the next job loads the model')
    return SKIPPED
  }
  const startedAt = performance.now()
  try {
    const modelPath = readers.getModelPath(modelId)
    if (!modelPath) return { ok: false, error: `LLM model ${modelId} is not ready on disk` }
    const service = await slot.switchUnlessBusy({ modelPath })
    // No service means that the slot is busy with other work and was left as it is.
    if (!service) return SKIPPED
    // Awaited so that the elapsed time covers the whole load, and so that a failure to load ends
    // in the catch below.
    await service.ensureLoaded()
    const elapsedMs = Math.round(performance.now() - startedAt)
    log.info(`modelPath=${modelPath} ready in ${elapsedMs}ms`)
    return { ok: true, elapsedMs }
  } catch (error) {
    const elapsedMs = Math.round(performance.now() - startedAt)
    // The transcription after a meeting needs the memory, for one.
    if (errorCode(error) === 'LLM_DISPOSED') log.info(`gave way to other work after ${elapsedMs}ms`)
    else log.warn(`FAILED after ${elapsedMs}ms:`, error)
    return { ok: false, error: errorMessage(error) || 'warmup error', elapsedMs }
  }
}

/** Returns the id of the model to load at start-up, or null. */
export function pickModelToWarmAtBoot(getSetting: PlacementReaders['getSetting'], readyIds: string[]): string | null {
  // A setting that is missing or empty counts as on. Any other value than `true` turns the warm-up
  // off.
  if ((getSetting('qwen3_warm_at_boot') || 'true') !== 'true') return null
  if (getSetting('qwen3_backend_picked') === 'cpu') {
    bootLog.info('skip: backend=cpu (user can override via Settings)')
    return null
  }
  const models = readyIds.filter((id) => billionsOfParameters(id) > 0)
  // The setting carries a `local-` prefix that the ids lack. A named model that is not ready isn't
  // found, and the largest ready one takes its place.
  const named = models.find((id) => `local-${id}` === getSetting('offline_default_ai_model'))
  // Ascending order puts the largest last: 0.6, 4 and 27 give the 27b model. Only the filtered
  // copy is sorted, so the caller's list keeps its order.
  const picked = named ?? models.sort((a, b) => billionsOfParameters(a) - billionsOfParameters(b)).at(-1)
  if (!picked) bootLog.info('skip: no ready Qwen3 model on disk')
  return picked ?? null
}

/** 4 for `qwen3.5-4b-ud-q4-k-xl`; 0 for a model of another family. */
function billionsOfParameters(modelId: string): number {
  // In `qwen3.8-27b-ud-q4-k-xl` the `.8` belongs to the family and the group catches 27. Without a
  // match the result is 0, which the filter above removes.
  return Number(/^qwen3[\d.]*-([\d.]+)b\b/.exec(modelId)?.[1] ?? 0)
}
