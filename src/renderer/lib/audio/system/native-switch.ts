// biome-ignore-all lint/correctness/useHookAtTopLevel: `useNative` and `useChromium` are no React hooks
import type { DesktopAPI } from '@bridge/contract'
import type { CaptureCandidate, HelperEvent, NativePlan } from '@bridge/namespaces/native-system-audio'
import { errorMessage } from '@shared/errors'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { PcmFormat, SwitchableSystemAudio } from './switchable'

export type NativeSystemAudioBridge = Omit<DesktopAPI['nativeSystemAudio'], 'releaseOwner'>
type Output = Pick<SwitchableSystemAudio, 'hasLoopback' | 'useNative' | 'pushPcm' | 'useChromium'>
export type ReportEvent = (name: string, properties: Record<string, unknown>) => void

/**
 * Moves the output to the first helper of the plan that starts, and back to the loopback when that one fails. After it
 * has worked for a while, it is also started again.
 */
export class NativeSystemAudioSwitch {
  #captureId: string | null = null
  #isStopped = false

  constructor(
    private readonly bridge: NativeSystemAudioBridge,
    private readonly plan: NativePlan,
    private readonly output: Output,
    private readonly report: ReportEvent,
    private readonly startTimeoutMs = 12 * SECOND,
    private readonly restartableAfterMs = MINUTE,
  ) {}

  /** Resolves with whether a helper feeds the output. Never rejects. */
  async start(): Promise<boolean> {
    for (const candidate of this.plan.candidates) {
      try {
        await this.#run(candidate)
        if (this.#isStopped) return false
        this.report('system_audio_native_started', { kind: candidate.kind, reason: this.plan.reason })
        return true
      } catch (error) {
        this.#abandon(candidate, error)
        if (this.#isStopped) return false
      }
    }
    this.output.useChromium()
    return false
  }

  stop(): void {
    this.#isStopped = true
    this.#stopCapture()
  }

  async #run(candidate: CaptureCandidate): Promise<void> {
    const captureId = await this.bridge.start(candidate)
    this.#captureId = captureId
    if (this.#isStopped) return this.#stopCapture()

    const beganAt = performance.now()
    const onLateError = (error: Error) => {
      this.#abandon(candidate, error)
      const isRestarted = performance.now() - beganAt >= this.restartableAfterMs
      // Without a loopback this would end the output.
      if (!isRestarted || this.output.hasLoopback) this.output.useChromium()
      if (isRestarted) void this.start()
    }
    await this.output.useNative(await this.#waitForStart(captureId, onLateError))
  }

  #waitForStart(captureId: string, onLateError: (error: Error) => void): Promise<PcmFormat> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('It did not start in time')), this.startTimeoutMs)
      let onError: (error: Error) => void = reject
      const onEvent = (event: HelperEvent) => {
        if (event.event === 'stderr') console.warn('[SystemAudio] helper:', event.text)
        if (event.event === 'error') onError(new Error(`${event.stage}: ${event.message}`))
        if (event.event !== 'started') return
        clearTimeout(timer)
        onError = onLateError
        resolve(event)
      }
      this.bridge.subscribe(captureId, (bytes) => this.output.pushPcm(bytes), onEvent)
    })
  }

  #abandon(candidate: CaptureCandidate, error: unknown): void {
    this.#stopCapture()
    if (this.#isStopped) return
    console.warn('[SystemAudio] the helper failed:', error)
    this.report('system_audio_native_failed', { kind: candidate.kind, message: errorMessage(error) })
  }

  #stopCapture(): void {
    const captureId = this.#captureId
    if (captureId === null) return
    this.#captureId = null
    this.bridge.unsubscribe(captureId)
    this.bridge.stop(captureId).catch(() => {})
  }
}
