import { runInBackground } from '@main/background'
import type { LlmRuntime } from '@main/offline/llm/runtime/runtime'
import { addLlmBreadcrumb } from '@main/offline/llm/runtime/service/breadcrumb'
import { createLogger } from '@node/log'
import { SECOND } from '@shared/time/durations'
import type { JobPatience } from './job'
import type { OfflineLLMQueue } from './queue'

const log = createLogger('llm-queue-worker')

export const CPU_ROUTE_RELEASE_RECHECK_MS = 2 * SECOND

/** Gives the graphics card to speech recognition, and takes it back. No method rejects: a recording always goes on. */
export class GpuHandover {
  #recheck: NodeJS.Timeout | undefined

  constructor(
    private readonly queue: OfflineLLMQueue,
    private readonly llm: LlmRuntime,
  ) {}

  /** Call the returned function once the live transcription counts as active: jobs then wait for its end. */
  handOffLocalAiForLiveMeeting(): Promise<() => void> {
    return this.#handOff('a meeting started recording on this computer', 'llm_job_paused_for_live_meeting')
  }

  /** For a model that may not stay loaded beside a file transcription. Call it while that counts as active. */
  async handOffLocalAiForFileTranscription(patience?: JobPatience): Promise<void> {
    const reason = 'a file transcription needs the GPU'
    const release = await this.#handOff(reason, 'llm_job_paused_for_file_transcription', patience)
    release()
  }

  /** Returns the function that gives the card back, or null when it is busy. */
  async reserveGpuForLiveMeetingPrewarm(): Promise<(() => void) | null> {
    if (this.queue.activeCount() > 0 || this.llm.readers.isLocalTranscriptionActive()) return null
    const release = this.queue.holdClaims()
    await this.releaseOfflineLLMForGpuHandoff()
    return release
  }

  /** A model that a transcription kept off the graphics card is unloaded, so that its next load returns there. */
  async releaseOfflineLLMIfRoutedToCpu(): Promise<boolean> {
    const service = this.llm.slot.peekGlobalOfflineLLMService()
    if (!service?.isRoutedToCpuForLiveRecording() || service.isLoadInFlight()) return false
    if (service.isActive() || this.queue.hasRunningJob()) {
      this.#scheduleCpuRouteReleaseRecheck()
      return false
    }
    log.info('local transcription idle: releasing the CPU-routed LLM so the next load returns to the GPU')
    return this.releaseOfflineLLMForGpuHandoff()
  }

  /** Returns whether a model was released. */
  releaseOfflineLLMForGpuHandoff(): Promise<boolean> {
    return this.llm.slot.disposeGlobalOfflineLLMService().catch((error: unknown) => {
      log.warn('GPU release failed (recording carries on):', error)
      return false
    })
  }

  stop(): void {
    clearTimeout(this.#recheck)
  }

  async #handOff(reason: string, breadcrumb: string, patience?: JobPatience): Promise<() => void> {
    const release = this.queue.holdClaims()
    if (patience) await this.queue.letRunningJobEnd(patience)
    if (patience?.signal.aborted) return release
    const jobId = this.queue.requeueRunning(reason)
    if (jobId) addLlmBreadcrumb(breadcrumb, 'info', { jobId })
    await this.releaseOfflineLLMForGpuHandoff()
    return release
  }

  #scheduleCpuRouteReleaseRecheck(): void {
    clearTimeout(this.#recheck)
    this.#recheck = setTimeout(() => {
      if (this.llm.readers.isLocalTranscriptionActive()) return
      runInBackground('[llm-queue-worker] CPU-route release', () => this.releaseOfflineLLMIfRoutedToCpu())
    }, CPU_ROUTE_RELEASE_RECHECK_MS).unref()
  }
}
