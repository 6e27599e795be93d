import { existsSync } from 'node:fs'
import type {
  LiveStartCode,
  LiveStartReply,
  LiveStartRequest,
  PrewarmReply,
} from '@bridge/namespaces/offline/streaming'
import { getModelState, markModelFailed } from '@main/database/models/model-states'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import type { Hardware } from '@main/offline/hardware/hardware'
import type { GpuHandover } from '@main/offline/llm/queue/gpu-handover'
import type { KrokoStreamingService } from '@main/offline/transcribe/live/kroko/service'
import type { WhisperStreamingService } from '@main/offline/transcribe/live/session/whisper-streaming-service'
import { createLogger } from '@node/log'
import { MODEL_FILE_MISSING_ERROR_TEXT } from '@shared/models/model-state'
import {
  isStreamingAsrModelId,
  STREAMING_ASR_PARTS,
  type StreamingAsrPart,
  streamingAsrLanguage,
  streamingAsrPartId,
} from '@shared/models/speech-models'
import type { PreviewPaceReason, WhisperStreamingBeginEvent } from '@shared/recordings/live-events'
import { type IpcFailure, refusal } from '@shared/results'
import { MINUTE } from '@shared/time/durations'

/** The language model's jobs wait for as long as whisper is held. */
const WHISPER_PREWARM_TTL_MS = 2 * MINUTE
const KROKO_PREWARM_TTL_MS = 5 * MINUTE

interface EngineNeeds {
  db: Db
  whisper: WhisperStreamingService
  kroko: KrokoStreamingService
  hardware: Pick<Hardware, 'detectHardware'>
  handover: Pick<GpuHandover, 'handOffLocalAiForLiveMeeting' | 'reserveGpuForLiveMeetingPrewarm'>
}

const log = createLogger('offline:streaming:start')

type Resolved<Files> = ({ ok: true } & Files) | IpcFailure<LiveStartCode>

/** Picks one of the two live engines by the model. Together they hold at most one session and one prewarmed model. */
export class LiveEngines {
  /** Aborted when the prewarm under way is no longer wanted. */
  #prewarming = new AbortController()

  constructor(private readonly needs: EngineNeeds) {}

  ownerOf(sessionId: string): WhisperStreamingService | KrokoStreamingService {
    return this.needs.kroko.isActive(sessionId) ? this.needs.kroko : this.needs.whisper
  }

  async prewarm(sttModelId: string): Promise<PrewarmReply> {
    const { db, whisper, kroko, handover, hardware } = this.needs
    // The start asks for it again.
    void hardware.detectHardware()
    if (isStreamingAsrModelId(sttModelId)) {
      const files = resolveStreamingModelPaths(db, sttModelId)
      if (!files.ok) return { ok: false, reason: 'not-ready' }
      this.#dropWhisperPrewarm('Kroko picked')
      return { ok: await kroko.prewarm(files.modelPaths, KROKO_PREWARM_TTL_MS), engine: 'kroko' }
    }
    const file = resolveWhisperModelPath(db, sttModelId)
    if (!file.ok) return { ok: false, reason: 'not-ready' }
    kroko.dropPrewarm('whisper picked')
    const { signal } = this.#prewarming
    const release = await handover.reserveGpuForLiveMeetingPrewarm().catch(() => null)
    if (!release) return { ok: false, reason: 'gpu-busy' }
    if (signal.aborted) release()
    const ok = !signal.aborted && (await whisper.prewarm(file.modelPath, WHISPER_PREWARM_TTL_MS, release))
    return { ok, engine: 'whisper' }
  }

  cancelPrewarm(): void {
    this.#dropWhisperPrewarm('cancelled')
    this.needs.kroko.dropPrewarm('cancelled')
  }

  /** Rejects when the engine can't start, or when `signal` is aborted before it is asked to. */
  start(request: LiveStartRequest, signal: AbortSignal): Promise<LiveStartReply> {
    return isStreamingAsrModelId(request.sttModelId)
      ? this.#startKroko(request, signal)
      : this.#startWhisper(request, signal)
  }

  /** Reaches a session that is still starting, too. */
  async cancel(sessionId: string): Promise<void> {
    await Promise.all([this.needs.whisper.cancel(sessionId), this.needs.kroko.cancel(sessionId)])
  }

  /** The streaming model keeps up on any computer, and has no preview to set aside. */
  setPreviewLive(sessionId: string, live: boolean): boolean {
    return this.needs.whisper.setPreviewSteppedAside(sessionId, !live, 'asked')
  }

  async #startWhisper(request: LiveStartRequest, signal: AbortSignal): Promise<LiveStartReply> {
    const { db, whisper, kroko } = this.needs
    const { sessionId, language } = request
    const file = resolveWhisperModelPath(db, request.sttModelId)
    if (!file.ok) return file
    const setting = readSetting(db, 'local_live_preview')
    const asideReason = this.#reasonToStartAside(setting)
    kroko.dropPrewarm('whisper picked')
    await kroko.releaseActive()
    const begin = await this.#withGpu(signal, () =>
      whisper.start({ sessionId, sttModelPath: file.modelPath, language }),
    )
    whisper.setPreviewStepsAsideOnItsOwn(setting !== 'on')
    const reason = await asideReason
    if (reason) whisper.setPreviewSteppedAside(sessionId, true, reason)
    return accepted(begin, file.modelPath)
  }

  async #startKroko({ sessionId, sttModelId }: LiveStartRequest, signal: AbortSignal): Promise<LiveStartReply> {
    const { db, whisper, kroko } = this.needs
    const files = resolveStreamingModelPaths(db, sttModelId)
    if (!files.ok) return files
    const { modelPaths } = files
    const language = streamingAsrLanguage(sttModelId) ?? undefined
    this.#dropWhisperPrewarm('Kroko picked')
    await whisper.releaseActive()
    const begin = await this.#withGpu(signal, () =>
      kroko.start({ sessionId, modelId: sttModelId, modelPaths, language }),
    )
    return accepted(begin, modelPaths.encoder)
  }

  /** A running job of the language model goes back to waiting. Once the session counts as live, that keeps it there. */
  async #withGpu<Result>(signal: AbortSignal, start: () => Promise<Result>): Promise<Result> {
    const release = await this.needs.handover.handOffLocalAiForLiveMeeting().catch(() => null)
    try {
      signal.throwIfAborted()
      return await start()
    } finally {
      release?.()
    }
  }

  async #reasonToStartAside(setting: string | null): Promise<PreviewPaceReason | null> {
    if (setting === 'on') return null
    if (setting === 'off') return 'off'
    const profile = await this.needs.hardware.detectHardware().catch(() => null)
    return profile?.hasAccelerator === false ? 'no-gpu' : null
  }

  #dropWhisperPrewarm(reason: string): void {
    this.#prewarming.abort()
    this.#prewarming = new AbortController()
    this.needs.whisper.dropPrewarm(reason)
  }
}

function accepted({ id, sessionId }: WhisperStreamingBeginEvent, modelPath: string): LiveStartReply {
  return { ok: true, accepted: true, id, sessionId, modelPath }
}

function resolveWhisperModelPath(db: Db, modelId: string): Resolved<{ modelPath: string }> {
  const modelPath = readyFileOf(db, modelId)
  if (!modelPath) return refusal('MODEL_NOT_READY', `model ${modelId} is not ready on disk`)
  if (existsSync(modelPath)) return { ok: true, modelPath }
  markMissing(db, modelId, modelPath)
  return refusal('MODEL_MISSING', `model ${modelId} is missing on disk`)
}

function resolveStreamingModelPaths(
  db: Db,
  modelId: string,
): Resolved<{ modelPaths: Record<StreamingAsrPart, string> }> {
  const modelPaths = { encoder: '', decoder: '', joiner: '', tokens: '' }
  for (const part of STREAMING_ASR_PARTS) {
    const partId = streamingAsrPartId(modelId, part)
    const path = readyFileOf(db, partId)
    if (!path) return refusal('MODEL_NOT_READY', `model ${modelId} is not ready on disk (${part} missing)`)
    if (!existsSync(path)) {
      markMissing(db, partId, path)
      return refusal('MODEL_MISSING', `model ${modelId} is missing on disk (${part})`)
    }
    modelPaths[part] = path
  }
  return { ok: true, modelPaths }
}

function readyFileOf(db: Db, modelId: string): string | null {
  const row = getModelState(db, modelId)
  return row?.state === 'ready' ? row.file_path : null
}

/** So that the start screen and Settings offer the download again. */
function markMissing(db: Db, partId: string, path: string): void {
  log.warn(`${partId} is ready in the database but missing on disk: ${path}`)
  try {
    markModelFailed(db, partId, MODEL_FILE_MISSING_ERROR_TEXT)
  } catch (error) {
    log.warn('could not mark the missing model failed:', error)
  }
}
