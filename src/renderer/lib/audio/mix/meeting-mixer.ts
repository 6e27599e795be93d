import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { CaptureGraph } from '../capture-graph'
import { type AecAlgorithm, type AecFault, isFatalAecFault } from '../echo/protocol'
import { wireAecMonoSum } from '../echo/wire'
import type { SystemLoudnessLeveler } from './leveler'
import { connectPlainMix, connectRecordingMix, dropMeetingAecToPlainMix, type MeetingMixTargets } from './meeting-mix'

/** Mixes the microphone and the computer's sound for both destinations, through the echo canceller while that lives. */
export class MeetingMixer {
  echo: CaptureGraph['echo'] = 'off'
  #aecNode: AudioWorkletNode | null = null
  #leveler: SystemLoudnessLeveler | null

  /** `algorithm` is what `loadAecWorklet` has loaded onto the context, if anything. */
  constructor(
    private readonly targets: MeetingMixTargets,
    algorithm: AecAlgorithm | null,
  ) {
    const cleaned = algorithm && this.#wireCanceller(algorithm)
    this.#leveler = cleaned ? connectRecordingMix({ ...targets, ...cleaned }) : connectPlainMix(targets)
  }

  onMeetingAecFault(fault: AecFault): void {
    if (!this.#aecNode || !isFatalAecFault(fault)) return
    this.#leveler = dropMeetingAecToPlainMix(this.targets, this.#aecNode, this.#leveler, fault.reason)
    this.#aecNode = null
    this.echo = 'failed'
  }

  dispose(): void {
    this.#aecNode?.disconnect()
    this.#aecNode = null
    this.#leveler?.dispose()
  }

  #wireCanceller(algorithm: AecAlgorithm): Pick<MeetingMixTargets, 'mic' | 'sys'> | null {
    const { ctx, mic, sys, engineDest } = this.targets
    try {
      const onFault = (fault: AecFault) => this.onMeetingAecFault(fault)
      const wired = wireAecMonoSum(ctx, mic, sys, algorithm, recordingBreadcrumb, { onFault })
      wired.output.connect(engineDest)
      this.#aecNode = wired.aecNode
      this.echo = 'on'
      return { mic: wired.microphoneLeg, sys: wired.systemLeg }
    } catch (error) {
      console.warn('[AEC] not wired; recording without echo cancellation:', error)
      return null
    }
  }
}
