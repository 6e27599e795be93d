import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Seconds } from '@shared/time/durations'
import type { CaptureGraph } from '../capture-graph'
import { type AecAlgorithm, type AecFault, isFatalAecFault } from '../echo/protocol'
import { aecPipelineLatencySec, wireAecMonoSum } from '../echo/wire'
import {
  type ConnectRecordingMix,
  connectPlainMix,
  connectRecordingMix,
  dropMeetingAecToPlainMix,
  type MeetingMixTargets,
  type RecordingMixTargets,
} from './meeting-mix'

/** Mixes the sources for both destinations, through the echo canceller while that lives. */
export class MeetingMixer {
  echo: CaptureGraph['echo'] = 'off'
  echoDelay: Seconds = 0
  #aecNode: AudioWorkletNode | null = null
  #savedMix: ReturnType<ConnectRecordingMix>
  readonly #connectRecording: ConnectRecordingMix

  /** `algorithm` is what `loadAecWorklet` has loaded onto the context, if anything. */
  constructor(
    private targets: MeetingMixTargets,
    algorithm: AecAlgorithm | null,
  ) {
    this.#connectRecording = targets.connectRecording ?? connectRecordingMix
    const cleaned = algorithm && this.#wireCanceller(algorithm)
    this.#savedMix = cleaned ? this.#connectRecording({ ...targets, ...cleaned }) : connectPlainMix(targets)
  }

  onMeetingAecFault(fault: AecFault): void {
    this.targets.onEchoFault?.(fault)
    if (isFatalAecFault(fault)) this.#dropCanceller(fault.reason)
  }

  /** For a saved file that has fallen silent: first without the echo canceller, then with a new mix. */
  rebuild(): 'aec-removed' | 'plain-mix-rebuilt' {
    if (this.#dropCanceller('watchdog')) return 'aec-removed'
    this.#savedMix?.dispose()
    this.#savedMix = this.#connectRecording(this.targets)
    return 'plain-mix-rebuilt'
  }

  dispose(): void {
    this.#aecNode?.disconnect()
    this.#aecNode = null
    this.#savedMix?.dispose()
  }

  #dropCanceller(reason: string): boolean {
    if (!this.#aecNode) return false
    // What comes next joins on without a gap, and stays in step with a picture that was delayed too.
    if (this.echoDelay > 0) this.#delayLegs()
    this.#savedMix = dropMeetingAecToPlainMix(this.targets, this.#aecNode, this.#savedMix, reason)
    this.#aecNode = null
    this.echo = 'failed'
    return true
  }

  #delayLegs(): void {
    const { ctx, mic, sys } = this.targets
    const delayed = (leg: AudioNode | null) =>
      leg ? leg.connect(new DelayNode(ctx, { delayTime: this.echoDelay })) : null
    this.targets = { ...this.targets, mic: delayed(mic), sys: delayed(sys) }
  }

  #wireCanceller(algorithm: AecAlgorithm): Pick<RecordingMixTargets, 'mic' | 'sys'> | null {
    const { ctx, mic, sys, engineDest } = this.targets
    if (!mic || !sys) return null
    try {
      const onFault = (fault: AecFault) => this.onMeetingAecFault(fault)
      const wired = wireAecMonoSum(ctx, mic, sys, algorithm, recordingBreadcrumb, { onFault })
      wired.output.connect(engineDest)
      this.#aecNode = wired.aecNode
      this.echo = 'on'
      this.echoDelay = aecPipelineLatencySec(
        algorithm,
        ctx.sampleRate,
        ctx instanceof AudioContext ? ctx.baseLatency : 0,
      )
      return { mic: wired.microphoneLeg, sys: wired.systemLeg }
    } catch (error) {
      console.warn('[AEC] not wired; recording without echo cancellation:', error)
      return null
    }
  }
}
