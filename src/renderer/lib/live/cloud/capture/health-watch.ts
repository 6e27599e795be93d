/*
 * Starts the helpers that keep a capture alive and those that observe it, and holds one stop
 * function for each. Most findings end as reports or breadcrumbs, while changes of the sources go
 * into the published state. Construction starts everything and `stop` undoes it, so an instance
 * serves one capture.
 */
import { PCM_FRAME_MS } from '@renderer/lib/audio/capture-graph'
import { CaptureHealthMonitor } from '@renderer/lib/audio/health/capture-health-monitor'
import { CaptureProbe } from '@renderer/lib/audio/health/capture-probe'
import { type CaptureRateReport, reportCaptureRateLow } from '@renderer/lib/audio/health/capture-rate'
import { keepContextClock } from '@renderer/lib/audio/health/context-clock'
import { watchForDeadMic } from '@renderer/lib/audio/health/dead-mic-watch'
import { ScreenWakeLock } from '@renderer/lib/audio/health/screen-wake-lock'
import { attachVisibilityBreadcrumbs } from '@renderer/lib/audio/health/system-breadcrumbs'
import { meanLevel } from '@renderer/lib/audio/meters/mean-level'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import { watchSources } from '../../source-watch'
import type { WatchedCapture } from './watched-capture'

/**
 * A capture without audible sound for this long leaves a warning breadcrumb.
 */
const FIRST_SOUND_WINDOW_MS = 30 * SECOND
/**
 * A mean level of 0.003 counts as sound, one of exactly 0.002 does not.
 */
const AUDIBLE_LEVEL = 0.002

/** Keeps a capture running and notices when it does not. Nothing here ends a recording. */
export class HealthWatch {
  readonly #wakeLock: ScreenWakeLock
  readonly #stops: Unsubscribe[]

  constructor(capture: WatchedCapture) {
    const { sessionId, graph, clock, publisher } = capture
    const elapsedMs = () => clock.elapsedMs
    // The status is passed as a function, because it changes while the lock is held.
    this.#wakeLock = new ScreenWakeLock({ isRecording: () => publisher.state.status === 'recording', elapsedMs })
    void this.#wakeLock.request()
    this.#stops = [
      () => this.#wakeLock.releaseScreenWakeLock(),
      keepContextClock(graph.context),
      startMonitor(capture),
      probeFirstSound(capture),
      watchForDeadMic(graph, sessionId),
      watchSources(graph, (sources) => publisher.update(sources)),
      attachVisibilityBreadcrumbs(elapsedMs),
    ]
  }

  /**
   * A single attempt to get the lock back is enough, whether or not it succeeded.
   */
  get wasWakeLockLost(): boolean {
    return this.#wakeLock.wakeLockReacquireAttempts > 0
  }

  stop(): void {
    for (const stop of this.#stops) stop()
  }
}

function startMonitor({ sessionId, graph, clock }: WatchedCapture): Unsubscribe {
  const onRateLow = (report: CaptureRateReport) =>
    reportCaptureRateLow(report, {
      sessionId,
      mode: 'cloud',
      pcmContext: graph.context,
      elapsedSec: Math.floor(clock.elapsedMs / SECOND),
      keepsClock: graph.context.state !== 'closed',
    })
  // Read anew at each call, so that the monitor gets the present tracks after a source was
  // replaced.
  const parts = () => ({ contexts: { mix48k: graph.context }, tracks: graph.tracks })
  const monitor = new CaptureHealthMonitor('[Recording]', parts, { onRateLow }).attach()
  // Restarting the window at a pause or a resume keeps a rate from being measured across the two.
  // A replaced source needs a new `attach`, as the monitor was attached to the earlier tracks.
  const stops = [
    graph.on('frame', ({ samples }) => monitor.onPcmFrame(samples, PCM_FRAME_MS)),
    graph.on('paused', () => monitor.restartRateWindow()),
    graph.on('source-replaced', () => monitor.attach()),
  ]
  return () => {
    monitor.detach()
    for (const stop of stops) stop()
  }
}

function probeFirstSound({ sessionId, graph }: WatchedCapture): Unsubscribe {
  const probe = new CaptureProbe({
    windowMs: FIRST_SOUND_WINDOW_MS,
    onAudible: (seconds) => recordingBreadcrumb('first_sound', { sessionId, seconds: Math.round(seconds) }),
    onSilent: () => recordingBreadcrumb('no_first_sound', { sessionId }, 'warning'),
  })
  probe.begin()
  const stopListening = graph.on('frame', ({ samples }) => {
    // Once the probe is no longer active, the level of a frame is not computed.
    if (probe.active && meanLevel(samples) > AUDIBLE_LEVEL) probe.audible()
  })
  return () => {
    probe.end()
    stopListening()
  }
}
