/** Decides for each load of the language model whether it runs on the NVIDIA bundle, and remembers failed starts. */
import { deleteSetting, getSetting } from '@main/database/settings'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { changeSetting } from '@main/settings'
import { CudaUnavailableError, type LlmCudaBundleSpec, type LlmCudaFailureStage } from '@node/llm/protocol'
import { createLogger } from '@node/log'
import { WorkerExitError } from '@node/processes/worker'
import { errorMessage } from '@shared/errors'
import type { LlmBackendChoice } from '@shared/models/language-model'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { type InstalledCudaBundle, readInstalledCudaBundle } from './bundle/installed'
import { getBindingVersion } from './bundle/manifest'
import { type GpuSystem, probeNvidiaDriverVersion, THIS_GPU_SYSTEM } from './system'

/**
 * Applied when a record is built and again when one is parsed, so a longer stored text is cut as
 * well.
 */
const MAX_MESSAGE_LENGTH = 500
/**
 * A stage added to `LlmCudaFailureStage` must be added here too, or `recordFailure` no longer
 * compiles. A stored record with a stage outside this list does not parse.
 */
const FAILURE_STAGES = ['activate', 'binding', 'wrong_backend', 'no_devices', 'model_load', 'crash'] as const
/**
 * Consulted for the stage `model_load` only. The optional space lets `InsufficientMemoryError`
 * match as well as "insufficient memory".
 */
const OUT_OF_MEMORY =
  /insufficient ?memory|out of memory|not enough (vram|memory)|failed to (allocate|fit)|cudaMalloc failed|alloc(ation)? failed/i

/**
 * A bad driver version becomes null instead of costing the whole record, whereas a bad stage,
 * message, time or hash makes the record invalid.
 */
const failureRecord = z.object({
  stage: z.enum(FAILURE_STAGES),
  message: z.string().transform((message) => message.slice(0, MAX_MESSAGE_LENGTH)),
  at: z.string(),
  bundleSha256: z.string(),
  driverVersion: z.string().nullable().catch(null),
})

type CudaFailureRecord = z.infer<typeof failureRecord>

/**
 * `useBundle` tells the two shapes apart. A plan without the bundle can still carry `cuda` as its
 * worker back end, when that was the choice and the platform or the absent bundle ruled the bundle
 * out.
 */
export type CudaLoadPlan =
  | { useBundle: true; workerBackend: 'cuda'; bundle: LlmCudaBundleSpec; fallbackBackend: 'auto' }
  | {
      useBundle: false
      workerBackend: LlmBackendChoice
      skipped: 'platform' | 'no_bundle' | 'choice' | 'failed_this_session' | 'failed_before'
    }

interface CudaLoadFacts {
  platform: NodeJS.Platform
  choice: LlmBackendChoice
  bundle: InstalledCudaBundle | null
  record: CudaFailureRecord | null
  hasFailedThisSession: boolean
  driverVersion: string | null
}

const log = createLogger('cuda-runtime')

/**
 * Failures are kept in two places: a field that lasts as long as this object, and the setting
 * `llm_cuda_failure`, which outlives the process. `planLoad` reads both before a load,
 * `recordFailedLoad` fills them after a failed one, and `clearFailure` empties both. Loads share
 * the memory only if they share the instance.
 */
export class CudaRuntime {
  /**
   * While this is set, CUDA stays off even if the driver or the bundle changes.
   */
  #sessionFailure: CudaFailureRecord | null = null
  /**
   * Holds the promise, not its value, so callers that overlap share one probe. A driver updated
   * later is not noticed by this instance.
   */
  #driverVersion?: Promise<string | null>

  constructor(readonly system: GpuSystem = THIS_GPU_SYSTEM) {}

  /** The bundle for the version of the inference library that the application ships. */
  getInstalledBundle(): InstalledCudaBundle | null {
    const version = this.system.platform === 'win32' ? getBindingVersion() : null
    return version ? readInstalledCudaBundle(version) : null
  }

  /** Read once. */
  getDriverVersion(): Promise<string | null> {
    this.#driverVersion ??= probeNvidiaDriverVersion(this.system)
    return this.#driverVersion
  }

  async planLoad(choice: LlmBackendChoice): Promise<CudaLoadPlan> {
    const bundle = this.getInstalledBundle()
    // Without a bundle `driverVersion` is null and no driver probe starts, since the decision is
    // settled before it looks at the version.
    return decideCudaLoadPlan({
      platform: this.system.platform,
      choice,
      bundle,
      record: parseCudaFailureRecord(getSetting('llm_cuda_failure')),
      hasFailedThisSession: this.#sessionFailure !== null,
      driverVersion: bundle && (await this.getDriverVersion()),
    })
  }

  /** The failure that keeps loads off CUDA now. */
  async getActiveFailure(): Promise<CudaFailureRecord | null> {
    // The session failure comes first because it may never have been stored, for example after a
    // lack of memory.
    if (this.#sessionFailure) return this.#sessionFailure
    const record = parseCudaFailureRecord(getSetting('llm_cuda_failure'))
    return failureStillApplies(record, this.getInstalledBundle(), await this.getDriverVersion()) ? record : null
  }

  /** Returns true when CUDA was to blame, so that another back end is worth a try. */
  async recordFailedLoad(error: unknown): Promise<boolean> {
    // An error that is not CUDA's, such as a missing model file, leaves both memories untouched.
    // The result is true even if the failure could not be stored.
    const failure = classifyCudaLoadFailure(error)
    if (failure) await this.recordFailure(failure.stage, failure.message)
    return failure !== null
  }

  async recordFailure(stage: LlmCudaFailureStage, message: string): Promise<void> {
    // Without an installed bundle the hash is `unknown`, which equals no real archive hash, so
    // such a record does not block a bundle installed later.
    const record: CudaFailureRecord = {
      stage,
      message: message.slice(0, MAX_MESSAGE_LENGTH),
      at: new Date().toISOString(),
      bundleSha256: this.getInstalledBundle()?.archiveSha256 ?? 'unknown',
      driverVersion: await this.getDriverVersion(),
    }
    // Set before the attempt to store, so that CUDA stays off in this process even when the write
    // fails.
    this.#sessionFailure = record
    // The test sees the full message, not the shortened one, so a mention of memory after
    // character 500 still counts. For a lack of memory nothing is written, and an earlier stored
    // record stays as it was.
    const isPersisted = shouldPersistCudaFailure(stage, message) && persist(record)
    addBreadcrumb({
      category: 'offline_llm',
      level: 'warning',
      message: 'llm_cuda_fallback_to_vulkan',
      data: { stage, error: record.message, driverVersion: record.driverVersion, persisted: isPersisted },
    })
    const until = isPersisted ? 'and skipping CUDA until the driver or bundle changes' : 'for this session'
    log.warn(`NVIDIA acceleration failed at ${stage} (${record.message}); falling back to Vulkan ${until}`)
  }

  /**
   * Both have to go: either one left behind could keep the next load off CUDA.
   */
  clearFailure(): void {
    this.#sessionFailure = null
    deleteSetting('llm_cuda_failure')
  }
}

/** The first match wins. */
export function decideCudaLoadPlan(facts: CudaLoadFacts): CudaLoadPlan {
  const { platform, choice, bundle, record, hasFailedThisSession, driverVersion } = facts
  if (platform !== 'win32') return { useBundle: false, workerBackend: choice, skipped: 'platform' }
  if (!bundle) return { useBundle: false, workerBackend: choice, skipped: 'no_bundle' }
  if (choice !== 'auto' && choice !== 'cuda') return { useBundle: false, workerBackend: choice, skipped: 'choice' }
  // From here on the plan says `auto` even if the person chose `cuda`, because CUDA itself has
  // failed. The earlier exits pass the choice on unchanged.
  if (hasFailedThisSession) return { useBundle: false, workerBackend: 'auto', skipped: 'failed_this_session' }
  if (failureStillApplies(record, bundle, driverVersion)) {
    return { useBundle: false, workerBackend: 'auto', skipped: 'failed_before' }
  }
  const { packageEntry, binsDir } = bundle
  return { useBundle: true, workerBackend: 'cuda', bundle: { packageEntry, binsDir }, fallbackBackend: 'auto' }
}

/** A new driver or a new bundle gives CUDA another chance. */
function failureStillApplies(
  record: CudaFailureRecord | null,
  bundle: Pick<InstalledCudaBundle, 'archiveSha256'> | null,
  driverVersion: string | null,
): boolean {
  if (!record || !bundle) return false
  // Two null versions count as equal, so a record made while the driver version was unreadable
  // holds for as long as it stays unreadable. A record for 617.42 lapses once the driver reports
  // 620.1.
  return record.bundleSha256 === bundle.archiveSha256 && record.driverVersion === driverVersion
}

/** A lack of memory depends on what else holds the card, so it counts for the running process only. */
export function shouldPersistCudaFailure(stage: LlmCudaFailureStage, message: string): boolean {
  // A crash whose message says "out of memory" is still stored, because only `model_load` is
  // exempt.
  return stage !== 'model_load' || !OUT_OF_MEMORY.test(message)
}

/** Null when CUDA was not to blame. */
export function classifyCudaLoadFailure(error: unknown): { stage: LlmCudaFailureStage; message: string } | null {
  if (error instanceof CudaUnavailableError) return { stage: error.stage, message: error.message }
  // A worker that died could not report a stage, so its exit counts as a `crash` whatever the exit
  // code. Other errors give null.
  return error instanceof WorkerExitError ? { stage: 'crash', message: errorMessage(error) } : null
}

/**
 * A damaged record gives null and so counts as no earlier failure, which lets CUDA be tried again.
 */
export function parseCudaFailureRecord(text: string | null): CudaFailureRecord | null {
  return parseJsonAs(failureRecord, text)
}

/**
 * Returns false instead of throwing, so a failed write does not hide the load error being handled.
 * `recordFailure` then logs that CUDA is off for this session only.
 */
function persist(record: CudaFailureRecord): boolean {
  try {
    changeSetting('llm_cuda_failure', JSON.stringify(record))
    return true
  } catch (error) {
    log.warn('could not persist the CUDA failure record:', errorMessage(error))
    return false
  }
}
