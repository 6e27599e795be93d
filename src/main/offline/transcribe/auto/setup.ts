/** Whether the automatic engine can be had here, and the downloads that it needs. */
import { existsSync } from 'node:fs'
import { totalmem } from 'node:os'
import { setTimeout as delay } from 'node:timers/promises'
import { runInBackground } from '@main/background'
import { CloudError, requestCloud } from '@main/cloud/client'
import { getModelState } from '@main/database/models/model-states'
import { getSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import type { LlamaEngine, LlamaVariant } from '@main/offline/engine/llama-engine'
import { getInstalledVariant } from '@main/offline/engine/meta'
import { isEngineInstalled } from '@main/offline/engine/paths'
import type { Hardware } from '@main/offline/hardware/hardware'
import type { ModelDownloadService } from '@main/offline/models/download-service'
import { partPathOf } from '@main/offline/models/part-file'
import { getReadyModelPath } from '@main/offline/models/ready-models'
import { changeSetting } from '@main/settings'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import {
  type AutoEnginePart,
  type AutoEngineStatus,
  type AutoEngineTier,
  autoEngineModelIds,
  type TranscriptionEngineChoice,
} from '@shared/models/auto-engine'
import { isDownloadUnderWay } from '@shared/models/model-state'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { AutoEngineAssets } from './auto-engine-transcriber'
import { autoRoutesFromManifest } from './languages'

/**
 * `db` is read from here at each use and not kept by the constructor, so it may be a getter that
 * finds the database late. `environment` takes the place of `process.env` when it is given.
 */
interface Needs {
  db: Db
  models: Pick<
    ModelDownloadService,
    'getCachedManifest' | 'refreshManifest' | 'startDownload' | 'getQueue' | 'isInProgress'
  >
  hardware: Pick<Hardware, 'getReliableVramMb' | 'describeMachine'>
  engine: LlamaEngine
  environment?: NodeJS.ProcessEnv
}

interface AutoHardware {
  variant: LlamaVariant
  gpu: boolean
  tier: AutoEngineTier
}

const AUTO_ENGINE_SETTING = 'desktop_auto_engine'
const FLAG_TTL_MS = 10 * MINUTE
const FLAG_TIMEOUT_MS = 5 * SECOND
const MANIFEST_WAIT_MS = 5 * SECOND
const MAX_THREADS = 8

/** What a model takes on the graphics card, estimated by the size of its files. */
const VRAM_MB: Record<AutoEngineTier, number> = { '0.6b': 1600, '1.7b': 3500 }
/** The screen and other programs need the rest. */
const LARGE_MODEL = { vramMb: 6000, appleMemoryGib: 15 }
const GIB = 2 ** 30

const log = createLogger('auto-engine')

export class AutoEngineSetup {
  /**
   * Null until the service has answered once. A value older than `FLAG_TTL_MS` stays here as the
   * fallback for when asking again fails.
   */
  #flag: { value: boolean; readAt: number } | null = null
  /**
   * Null before the first install and again after a successful one, so null doesn't tell whether
   * the program is there; `getLlamaServerPath` does.
   */
  #install: (Pick<AutoEnginePart, 'doneBytes' | 'sizeBytes'> & { state: 'working' | 'failed' }) | null = null

  constructor(private readonly needs: Needs) {}

  /**
   * An arrow function, so it can be handed on without its object. The stored choice is tested
   * first: while whisper is chosen, no request goes out.
   */
  isAutoEngineOn = async (): Promise<boolean> => readEngineChoice() === 'auto' && (await this.isAutoEngineEnabled())

  /** The switch of the cloud service. While that can't be reached, its last answer counts. Never rejects. */
  async isAutoEngineEnabled(): Promise<boolean> {
    const forced = this.#forcedFlag()
    if (forced !== null) return forced
    if (this.#flag && Date.now() - this.#flag.readAt < FLAG_TTL_MS) return this.#flag.value
    // Taken before the request, so the ten minutes count from the question: asked at 12:00:00 and
    // answered at 12:00:04, the value expires at 12:10:00.
    const readAt = Date.now()
    try {
      const path = `/api/v1/protected/settings/public/${AUTO_ENGINE_SETTING}` as const
      const reply = (await requestCloud(path, { timeoutMs: FLAG_TIMEOUT_MS })) as { value?: unknown }
      this.#flag = { value: reply.value === true, readAt }
    } catch (error) {
      // An error with a status counts as an answer and turns the engine off until the value
      // expires. After any other error `#flag` keeps its old value and time, so the last answer
      // holds and the next call asks again.
      const wasAnswered = error instanceof CloudError && error.status > 0
      if (wasAnswered) this.#flag = { value: false, readAt }
    }
    return this.#flag?.value ?? false
  }

  /** Null where it can't run, and until whisper is installed: it never goes to a graphics card before whisper has. */
  async resolveAutoHardware(): Promise<AutoHardware | null> {
    const { engine, hardware } = this.needs
    if (!engine.isLlamaEngineSupported() || !whisperBackendSettled()) return null
    const variant = await engine.resolveLlamaVariant()
    if (!variant) return null
    const gpu = variant !== 'cpu'
    // Only a Vulkan card is asked for its memory. For `cpu` this stays undefined, which
    // `chooseAutoTier` counts as 0 MB, so that machine gets the small model; `metal` goes by main
    // memory instead.
    const vramMb = variant === 'vulkan' ? await hardware.getReliableVramMb() : undefined
    const tier = chooseAutoTier({ appleSilicon: variant === 'metal', vramMb, memoryGib: totalmem() / GIB })
    return { variant, gpu, tier }
  }

  /** What the next file takes on the graphics card; 0 when whisper gets it. */
  async getVramMb(): Promise<number> {
    const resolved = (await this.isAutoEngineOn()) ? await this.resolveAutoHardware() : null
    return resolved?.gpu ? VRAM_MB[resolved.tier] : 0
  }

  /** What a run needs, or null: then the missing parts are being downloaded, and whisper takes the file. */
  resolveAssets = async (): Promise<AutoEngineAssets | null> => {
    const { db, hardware } = this.needs
    const resolved = await this.resolveAutoHardware()
    if (!resolved) return null
    const { tier, gpu } = resolved
    // Starts what is missing but waits for none of it, so a first call finds no files below and
    // returns null; a later one finds them once the downloads are done.
    const serverPath = await this.#downloadMissing(tier)
    // The order of the ids counts: the first must be the model, the second its mmproj file.
    const [modelPath, mmprojPath] = autoEngineModelIds(tier).map((id) => getReadyModelPath(db, id))
    if (!serverPath || !modelPath || !mmprojPath) return null
    const routes = autoRoutesFromManifest(await this.#currentManifest())
    const { physicalCores, logicalCores } = await hardware.describeMachine()
    // Between 1 and 8: 12 physical cores give 8. Where only the logical count is known, 12 give 6,
    // and a single one gives 0, which is raised to 1.
    const threads = Math.min(MAX_THREADS, Math.max(1, physicalCores ?? Math.floor(logicalCores / 2)))
    return { serverPath, modelPath, mmprojPath, tier, gpu, threads, routes }
  }

  /** Never rejects. */
  async getAutoEngineStatus(): Promise<AutoEngineStatus> {
    const choice = readEngineChoice()
    const unavailable = { available: false, choice, tier: null, parts: [] }
    try {
      if (!this.needs.engine.isLlamaEngineSupported() || !(await this.isAutoEngineEnabled())) return unavailable
      const resolved = await this.resolveAutoHardware()
      if (!resolved) return unavailable
      const { tier, variant } = resolved
      const models = autoEngineModelIds(tier).map((id) => this.#modelPart(id))
      const program = variant === 'metal' ? [] : [await this.#enginePart(variant)]
      return { available: true, choice, tier, parts: [...program, ...models] }
    } catch (error) {
      log.warn(`status failed: ${errorMessage(error)}`)
      return unavailable
    }
  }

  /**
   * Comes back while the downloads still run. An engine install is marked as working before the
   * status is read, so the first answer already shows it.
   */
  async prepareAutoEngine(): Promise<AutoEngineStatus> {
    if (await this.isAutoEngineOn()) {
      const resolved = await this.resolveAutoHardware()
      if (resolved) await this.#downloadMissing(resolved.tier)
    }
    return this.getAutoEngineStatus()
  }

  setChoice(choice: TranscriptionEngineChoice): Promise<AutoEngineStatus> {
    changeSetting('transcription_engine', choice)
    return this.getAutoEngineStatus()
  }

  /** Goes on with downloads that the last run left unfinished. `retry` means: too early to tell. */
  async checkAutoEngineResume(): Promise<'nothing' | 'retry' | 'resumed'> {
    const { engine } = this.needs
    try {
      if (readEngineChoice() !== 'auto' || !engine.isLlamaEngineSupported()) return 'nothing'
      // Off is final only when it was answered or forced. With no answer so far `#flag` is still
      // null, and a later check may find it on.
      if (!(await this.isAutoEngineEnabled())) return this.#flag || this.#forcedFlag() === false ? 'nothing' : 'retry'
      const resolved = await this.resolveAutoHardware()
      // This can pass: whisper's backend may not be installed yet.
      if (!resolved) return 'retry'
      const { tier } = resolved
      // Nothing begun means nothing to resume: a first download waits for `prepareAutoEngine` or
      // for a file to transcribe.
      if (!this.#isDownloadUnfinished(tier, Boolean(await engine.getLlamaServerPath()))) return 'nothing'
      log.info(`resuming the Auto download (${tier}) cut short by a restart`)
      await this.#downloadMissing(tier)
      return 'resumed'
    } catch (error) {
      log.warn(`resume check failed: ${errorMessage(error)}`)
      return 'nothing'
    }
  }

  /** Returns the program when it is there. The downloads go on in the background. */
  async #downloadMissing(tier: AutoEngineTier): Promise<string | null> {
    const serverPath = await this.needs.engine.getLlamaServerPath()
    if (!serverPath) this.#startEngineInstall()
    this.#startModelDownloads(autoEngineModelIds(tier))
    return serverPath
  }

  #startEngineInstall(): void {
    if (this.#install?.state === 'working') return
    // Set before the job starts, so a second call finds it at once and does not install twice. A
    // failed state doesn't block the next try.
    this.#install = { state: 'working', doneBytes: 0, sizeBytes: 0 }
    const onProgress = ({ receivedBytes, totalBytes }: { receivedBytes: number; totalBytes: number }) => {
      // A total of 0 is left out, so `#enginePart` goes on showing the expected size until the
      // real one is known.
      if (totalBytes > 0) this.#install = { state: 'working', doneBytes: receivedBytes, sizeBytes: totalBytes }
    }
    runInBackground('[auto-engine] the engine install', async () => {
      try {
        await this.needs.engine.ensureLlamaEngineInstalled(onProgress)
        this.#install = null
      } catch (error) {
        // Keeps the size that was learnt, for the status. The error is thrown on so that
        // `runInBackground` learns of it.
        this.#install = { state: 'failed', doneBytes: 0, sizeBytes: this.#install?.sizeBytes ?? 0 }
        throw error
      }
    })
  }

  #startModelDownloads(modelIds: string[]): void {
    const { db, models } = this.needs
    for (const id of modelIds) {
      if (models.isInProgress(id) || getReadyModelPath(db, id)) continue
      log.info(`downloading ${id} in the background`)
      runInBackground(`[auto-engine] download of ${id}`, () => models.startDownload(id))
    }
  }

  async #enginePart(variant: LlamaVariant): Promise<AutoEnginePart> {
    const { engine } = this.needs
    if (await engine.getLlamaServerPath()) return { id: 'engine', state: 'ready', sizeBytes: 0, doneBytes: 0 }
    const { state = 'missing', doneBytes = 0, sizeBytes = 0 } = this.#install ?? {}
    // `||` and not `??`: an install that has just begun has a size of 0, and the engine's own
    // figure for the variant takes its place.
    return { id: 'engine', state, doneBytes, sizeBytes: sizeBytes || engine.getDownloadBytes(variant) }
  }

  #modelPart(id: string): AutoEnginePart {
    const { db, models } = this.needs
    const row = getModelState(db, id)
    const entry = models.getCachedManifest()?.models.find((model) => model.id === id)
    const sizeBytes = entry?.size_bytes ?? row?.total_bytes ?? 0
    if (getReadyModelPath(db, id)) return { id, state: 'ready', sizeBytes, doneBytes: sizeBytes }
    if (row && isDownloadUnderWay(row.state)) {
      return { id, state: 'working', sizeBytes, doneBytes: row.downloaded_bytes ?? 0 }
    }
    // The queue comes before an earlier failure: a failed model that waits for its next try shows
    // as queued.
    const state = models.getQueue().includes(id) ? 'queued' : row?.state === 'failed' ? 'failed' : 'missing'
    return { id, state, sizeBytes, doneBytes: 0 }
  }

  /** A download has begun when any file of a model is there. */
  #isDownloadUnfinished(tier: AutoEngineTier, hasProgram: boolean): boolean {
    const { db } = this.needs
    const ids = autoEngineModelIds(tier)
    const ready = ids.filter((id) => getReadyModelPath(db, id))
    const hasPartialFile = ids.some((id) => {
      const path = getModelState(db, id)?.file_path
      return path && existsSync(partPathOf(path))
    })
    const isComplete = ready.length === ids.length && hasProgram
    // With one of two models ready this is true, and so it is with both ready but no program. With
    // only the program there, and no model file whole or partial, it is false.
    return !isComplete && (ready.length > 0 || hasPartialFile)
  }

  async #currentManifest() {
    const { models } = this.needs
    const cached = models.getCachedManifest()
    if (cached) return cached
    // A failed refresh becomes null, so a run goes on without a manifest rather than failing.
    const refreshed = models.refreshManifest().catch(() => null)
    // Waits five seconds at most. The refresh is not cancelled and may still serve the next run;
    // `ref: false` keeps the timer from holding the process open.
    return Promise.race([refreshed, delay(MANIFEST_WAIT_MS, null, { ref: false })])
  }

  #forcedFlag(): boolean | null {
    const { QUORVEL_AUTO_ENGINE: forced } = this.needs.environment ?? process.env
    // Only '1' and '0' force anything; null leaves it to the cloud service.
    return forced === '1' ? true : forced === '0' ? false : null
  }
}

/**
 * Apple silicon goes by main memory, other machines by graphics memory. There 16 GiB gives 1.7b
 * and 8 GiB 0.6b; a card with 6000 MB gives 1.7b, one with 5999 MB or an unknown amount 0.6b.
 */
export function chooseAutoTier(computer: {
  appleSilicon: boolean
  vramMb?: number
  memoryGib: number
}): AutoEngineTier {
  const { appleSilicon, vramMb = 0, memoryGib } = computer
  const isLarge = appleSilicon ? memoryGib >= LARGE_MODEL.appleMemoryGib : vramMb >= LARGE_MODEL.vramMb
  return isLarge ? '1.7b' : '0.6b'
}

function readEngineChoice(): TranscriptionEngineChoice {
  // An unset or unknown value counts as whisper, so the automatic engine runs only when it was
  // chosen.
  return getSetting('transcription_engine') === 'auto' ? 'auto' : 'whisper'
}

function whisperBackendSettled(): boolean {
  return getShell().app.platform === 'darwin' || (isEngineInstalled() && getInstalledVariant() !== null)
}
