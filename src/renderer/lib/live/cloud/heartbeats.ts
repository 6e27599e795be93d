/** The regular requests by which the service knows how a recording is doing. None of them can fail it. */

import { attachPowerMonitorBreadcrumbs, type LockState } from '@renderer/lib/audio/health/system-breadcrumbs'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Unsubscribe } from '@shared/events'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { WatchedCapture } from './capture/watched-capture'
import { postHeartbeat, postPcmBeacon, postStateHeartbeat } from './relay/requests'

const FIRST_HEARTBEAT_MS = 5 * SECOND
const HEARTBEAT_MS = MINUTE
const STATE_HEARTBEAT_MS = 5 * SECOND
const PCM_BEACON_MS = 30 * SECOND

/** `onStreamStale`: the service says that no sound reaches the relay. */
export function startHeartbeat(sessionId: string, onStreamStale: () => void): Unsubscribe {
  let timer = setTimeout(beat, FIRST_HEARTBEAT_MS)
  async function beat() {
    timer = setTimeout(beat, HEARTBEAT_MS)
    if ((await postHeartbeat(sessionId)).streamStale) onStreamStale()
  }
  return () => clearTimeout(timer)
}

export function startStateHeartbeat({ sessionId, graph, clock, publisher }: WatchedCapture): Unsubscribe {
  let lastLockState: LockState = 'unlocked'
  const stopFollowing = attachPowerMonitorBreadcrumbs(
    () => clock.elapsedMs,
    (state) => {
      lastLockState = state
    },
  )
  const timer = setInterval(() => {
    const { status } = publisher.state
    if (status !== 'connecting' && status !== 'recording' && status !== 'paused') return
    const ctx = graph.context.state
    recordingBreadcrumb('state-heartbeat', { status, frames: clock.pcmFrameCount, ctx, lock: lastLockState })
    void postStateHeartbeat(sessionId, { status, lockState: lastLockState })
  }, STATE_HEARTBEAT_MS)
  return () => {
    clearInterval(timer)
    stopFollowing()
  }
}

export function startPcmBeacon({ sessionId, graph, clock, publisher }: WatchedCapture): Unsubscribe {
  let pcmRmsAccumulator = 0
  let pcmRmsSampleCount = 0
  const stopListening = graph.on('frame', ({ samples }) => {
    pcmRmsAccumulator += rmsOf(samples)
    pcmRmsSampleCount++
  })
  const timer = setInterval(() => {
    if (publisher.state.status !== 'recording') return
    const track = graph.tracks.microphone ?? graph.tracks.system
    void postPcmBeacon(sessionId, {
      pcmFrameCount: clock.pcmFrameCount,
      lastPcmAtMs: clock.lastPcmFrameAtMs,
      audioRmsAvg: pcmRmsAccumulator / Math.max(1, pcmRmsSampleCount),
      elapsedMs: clock.elapsedMs,
      pcmStallMsAtBeacon: Math.round(clock.stallMs),
      audioContextState: graph.context.state,
      trackReadyState: track?.readyState ?? null,
      trackMuted: track?.muted ?? null,
    })
    pcmRmsAccumulator = 0
    pcmRmsSampleCount = 0
  }, PCM_BEACON_MS)
  return () => {
    clearInterval(timer)
    stopListening()
  }
}

function rmsOf(samples: Int16Array): number {
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length) / 32_768
}
