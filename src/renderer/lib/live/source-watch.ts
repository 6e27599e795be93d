import type { CaptureGraph, CaptureLeg, SourceSwitch } from '@renderer/lib/audio/capture-graph'
import { watchDefaultOutput } from '@renderer/lib/audio/system/default-output'
import { launchValues } from '@renderer/lib/desktop'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import type { CaptureState } from './capture-state'

const RETRY_MS = 3 * SECOND

const REOPEN: Record<CaptureLeg, (graph: CaptureGraph) => Promise<SourceSwitch>> = {
  microphone: (graph) => graph.switchMicDevice(),
  system: (graph) => graph.reacquireSystemLoopback(),
}

type SourceState = Pick<CaptureState, 'micDeviceLabel' | 'audioSourceDegraded' | 'audioSourceDegradedReason'>

/**
 * Publishes which microphone records and whether a source is gone. That one is opened again. What was unplugged gives way
 * to the default device, as soon as there is one, and takes its place again once it is back.
 */
export function watchSources(
  graph: CaptureGraph,
  publish: (state: SourceState) => void,
  onReopenFailed?: (failure: { leg: CaptureLeg; reason: string; attempts: number }) => void,
): Unsubscribe {
  const retries: Partial<Record<CaptureLeg, ReturnType<typeof setTimeout>>> = {}
  let isStopped = false
  let nextReturn: ReturnType<typeof setTimeout>
  // A microphone that could not be opened at the start counts, too. The computer's sound may still be joining.
  const isMicMissing = () => graph.buses.microphone !== null && graph.tracks.microphone === null
  const hasEnded = (leg: CaptureLeg) =>
    graph.tracks[leg]?.readyState === 'ended' || (leg === 'microphone' && isMicMissing())

  function readReason(): SourceState['audioSourceDegradedReason'] {
    if (!hasEnded('microphone')) return hasEnded('system') ? 'system-ended' : undefined
    return hasEnded('system') ? 'all-ended' : 'mic-ended'
  }

  function publishSources(): void {
    const reason = readReason()
    publish({
      micDeviceLabel: graph.micLabel,
      audioSourceDegraded: reason !== undefined,
      audioSourceDegradedReason: reason,
    })
  }

  async function reopen(leg: CaptureLeg, attempts = 1): Promise<void> {
    if (!hasEnded(leg)) return
    const result = await REOPEN[leg](graph)
    if (isStopped || result.ok) return
    onReopenFailed?.({ leg, reason: result.reason, attempts })
    retries[leg] = setTimeout(() => reopen(leg, attempts + 1), RETRY_MS)
  }

  /** `devicechange` can't be relied on, and it may come before the device can be opened. */
  async function returnToOwnMic(): Promise<void> {
    await graph.returnToOwnMic()
    if (!isStopped) nextReturn = setTimeout(returnToOwnMic, RETRY_MS)
  }

  const stops = [
    startDefaultOutputWatch(graph),
    graph.on('source-replaced', publishSources),
    graph.on('microphone-named', publishSources),
    graph.on('source-ended', (leg) => {
      recordingBreadcrumb('source_ended', { leg }, 'warning')
      publishSources()
      void reopen(leg)
    }),
  ]
  publishSources()
  void reopen('microphone')
  void reopen('system')
  void returnToOwnMic()

  return () => {
    isStopped = true
    clearTimeout(nextReturn)
    for (const retry of Object.values(retries)) clearTimeout(retry)
    for (const stop of stops) stop()
  }
}

/** Calls the listener at once, or when the computer's sound does not join after all. */
export function onSystemFellBack(graph: CaptureGraph, listener: () => void): void {
  if (graph.systemFellBack) listener()
  else graph.on('system-fell-back', listener)
}

/** On Windows the browser's loopback stays with the old device, so a headset plugged in later would record silence. */
function startDefaultOutputWatch(graph: CaptureGraph): Unsubscribe {
  if (launchValues.platform !== 'win32') return () => {}
  // The path can change during a recording: the helper takes seconds to start, and may fail later.
  return watchDefaultOutput(() => graph.systemAudioPath === 'chromium' && graph.reacquireSystemLoopback())
}
