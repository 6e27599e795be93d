/*
 * Samples a graph's microphone once a second and passes the level to the guard, which decides. The
 * guard's state is kept here between ticks, and its events become a reopening or a final report.
 * The watch lasts until the returned function is called.
 */
import { captureRecordingAudioError, recordingBreadcrumb } from '@renderer/lib/reports/recording'
import type { Unsubscribe } from '@shared/events'
import { SECOND } from '@shared/time/durations'
import type { CaptureGraph } from '../capture-graph'
import { createDeadMicGuard, tickDeadMicGuard } from './dead-mic-guard'

/** Opens a microphone again that is live but sends only digital silence. */
export function watchForDeadMic(graph: CaptureGraph, sessionId: string): Unsubscribe {
  // With punctual ticks of pure silence the first only sets the start, so reopenings come at about
  // 11, 21 and 31 s and giving up at 41 s. Sound resets the silent time but not the number of
  // reopenings.
  let guard = createDeadMicGuard()

  function tickDeadMic(): void {
    const track = graph.tracks.microphone
    // Null for a missing or ended track: the guard then neither adds to the silent time nor clears
    // it.
    const micRms = track?.readyState === 'live' ? graph.readLevel('microphone') : null
    const paused = graph.isPaused || graph.context.state !== 'running'
    const { state, event } = tickDeadMicGuard(guard, { nowMs: performance.now(), micRms, paused })
    guard = state
    if (event.kind === 'none') return

    const extras = { sessionId, deadSeconds: Math.round(event.deadMs / SECOND), label: track?.label }
    if (event.kind === 'gave-up') {
      reportGaveUp({ ...extras, reopens: event.reopens })
      return
    }
    console.warn('[Recording] The microphone sends digital silence; opening it again:', extras)
    recordingBreadcrumb('mic_dead', { ...extras, attempt: event.attempt }, 'warning')
    void reopenDeadMic(graph, extras)
  }

  const timer = setInterval(tickDeadMic, SECOND)
  return () => clearInterval(timer)
}

async function reopenDeadMic(graph: CaptureGraph, extras: object): Promise<void> {
  // No device is named, so the graph asks again for the one that was wanted.
  const result = await graph.switchMicDevice()
  if (result.ok) {
    console.warn('[Recording] Microphone opened again after digital silence:', result.label)
    recordingBreadcrumb('mic_dead_reopened', { ...extras, toLabel: result.label }, 'warning')
  } else {
    console.warn('[Recording] Opening the silent microphone again failed:', result.reason)
    recordingBreadcrumb('mic_dead_reopen_failed', { ...extras, reason: result.reason }, 'warning')
  }
}

function reportGaveUp(details: Record<string, unknown>): void {
  console.error('[Recording] The microphone still sends silence after opening it again:', details)
  recordingBreadcrumb('mic_dead_gave_up', details, 'error')
  captureRecordingAudioError('Recording microphone sends digital silence after reopening', details)
}
