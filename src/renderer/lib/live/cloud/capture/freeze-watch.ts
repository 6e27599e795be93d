/*
 * Feeds the levels of both sources to a detector and raises the banner when it finds them frozen.
 * The caller ticks it with the time of the last audible frame, and calls the clearing method when
 * the capture has recovered.
 */
import { FrozenCaptureDetector } from '@renderer/lib/audio/meters/frozen-capture-detector'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import type { CaptureBanner } from './capture-banner'
import type { WatchedCapture } from './watched-capture'

/** A frozen capture still delivers frames and ends no track, so only its levels give it away. */
export class FreezeWatch {
  readonly #detector = new FrozenCaptureDetector()

  constructor(
    private readonly capture: WatchedCapture,
    private readonly banner: CaptureBanner,
  ) {}

  tick(lastAudiblePcmAtMs: Milliseconds): void {
    const { graph } = this.capture
    const now = performance.now()
    this.#detector.sample([graph.readLevel('microphone'), graph.readLevel('system')], now)
    // The span since the last audible frame goes into the report, not the time since the levels
    // froze.
    if (this.#detector.isFrozen(now, lastAudiblePcmAtMs)) this.#raiseFrozenCaptureBanner(now - lastAudiblePcmAtMs)
  }

  clearFrozenCaptureBanner(): void {
    const { sessionId } = this.capture
    // `clear` returns true only if a freeze had raised the banner, so no recovery is noted
    // otherwise.
    if (this.banner.clear('freeze')) recordingBreadcrumb('capture_frozen_recovered', { sessionId })
  }

  #raiseFrozenCaptureBanner(silentForMs: Milliseconds): void {
    // Keeps a freeze that lasts from leaving a breadcrumb at every tick.
    if (this.banner.isShowing) return
    const { sessionId, graph } = this.capture
    const recordingContextState = graph.context.state
    const silentForSec = Math.floor(silentForMs / SECOND)
    recordingBreadcrumb('capture_frozen', { sessionId, silentForSec, recordingContextState }, 'error')
    const reason = recordingContextState === 'suspended' ? 'context-suspended' : 'unknown'
    this.banner.handleAudioCaptureStopped('freeze', reason)
  }
}
