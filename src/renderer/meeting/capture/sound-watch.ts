/** Mixes a meeting's file anew when its sound was lost, and tells the person. */

import type { CaptureGraph } from '@renderer/lib/audio/capture-graph'
import {
  createWatchdogState,
  type OutputWatchdogAction,
  tickWatchdog,
} from '@renderer/lib/audio/health/output-watchdog'
import { tickCredit } from '@renderer/lib/audio/health/tick-credit'
import { getT } from '@renderer/lib/i18n'
import { recordingBreadcrumb } from '@renderer/lib/reports/recording'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'
import { clockText } from '@shared/time/clock'
import { SECOND, type Seconds } from '@shared/time/durations'
import { create } from 'zustand'
import { soundWatchWords } from './words'

interface MeetingSoundEvent {
  status: 'lost' | 'recovered' | 'failed'
  lostAtSeconds: Seconds
  /**
   * Left out for a loss that has just been noticed; set once the sound is back or has stayed away.
   */
  silentSeconds?: Seconds
}

interface MeetingSound {
  /** The meeting that is being watched. */
  meetingSessionId: string | null
  event: MeetingSoundEvent | null
}

const TEXT_KEYS = {
  lost: 'meetingSoundLostBody',
  recovered: 'meetingSoundRecoveredBody',
  failed: 'meetingSoundFailedBody',
} as const

export const useMeetingSoundStore = create<MeetingSound>(() => ({ meetingSessionId: null, event: null }))

/**
 * There is one timer for the whole module, so one meeting is watched at a time.
 */
let timer: ReturnType<typeof setInterval> | undefined

/** Goes on, on whatever page, until that meeting ends. A second call for it changes nothing. */
export function watchMeetingSound(
  meetingSessionId: string,
  getGraph = () => getMeetingRecorder().getCaptureGraph(),
): void {
  if (useMeetingSoundStore.getState().meetingSessionId === meetingSessionId) return
  // This has to come before the new id is stored, because stopping resets the store and would wipe
  // it.
  stopWatchingMeetingSound()
  useMeetingSoundStore.setState({ meetingSessionId })
  let watchdog = createWatchdogState()
  let lastPositionMs: number | null = null

  timer = setInterval(() => {
    const meeting = useMeetingStore.getState()
    const isOver = meeting.meetingSessionId !== meetingSessionId || !isLiveMeetingStatus(meeting.status)
    if (isOver) return stopWatchingMeetingSound()
    const graph = getGraph()
    // Without a graph the tick is skipped, and the watchdog's state waits for the next one.
    if (!graph) return
    // The louder input goes in beside the mix, so a silent room can be told from a lost mix. Time
    // is taken from the recording's position, not from the timer, and a pause counts as zero.
    const { state, action } = tickWatchdog(watchdog, {
      outputRms: graph.readLevel('mix'),
      inputRms: Math.max(graph.readLevel('microphone'), graph.readLevel('system')),
      recordedMs: graph.isPaused ? 0 : tickCredit(lastPositionMs, graph.positionMs),
    })
    watchdog = state
    // Moves on during a pause as well, so the first tick after it measures from the latest
    // position.
    lastPositionMs = graph.positionMs
    if (action.kind === 'recover') rebuildMix(graph, action.attempt)
    const event = meetingSoundEventFor(action, graph.positionMs / SECOND)
    // A tick without news leaves the last event standing, so the warning stays up between
    // attempts.
    if (event) useMeetingSoundStore.setState({ event })
  }, SECOND)
}

/**
 * An error is logged and not passed on; otherwise it would end the tick before the person is told
 * about the loss.
 */
function rebuildMix(graph: CaptureGraph, attempt: number): void {
  try {
    recordingBreadcrumb('meeting_sound_lost', { attempt, step: graph.rebuildSavedMix() }, 'warning')
  } catch (error) {
    console.warn('[Meeting] The lost sound could not be mixed anew:', error)
  }
}

/**
 * Also runs when nothing is being watched, where clearing an undefined timer does nothing.
 * Resetting the store takes the warning away and lets the same meeting be watched again.
 */
export function stopWatchingMeetingSound(): void {
  clearInterval(timer)
  useMeetingSoundStore.setState(useMeetingSoundStore.getInitialState())
}

function meetingSoundEventFor(action: OutputWatchdogAction, elapsed: Seconds): MeetingSoundEvent | null {
  if (action.kind === 'none') return null
  if (action.kind === 'recover') {
    // Later attempts belong to the same loss, which the first one has already announced.
    if (action.attempt !== 1) return null
    // Dates the loss back to when the silence began: at 272 s with 10 s dead it is 262 s. The
    // lower bound keeps the time from going below the start of the recording.
    return { status: 'lost', lostAtSeconds: Math.max(0, elapsed - action.deadForMs / SECOND) }
  }
  const silentSeconds = action.silentMs / SECOND
  return { status: action.kind, lostAtSeconds: Math.max(0, elapsed - silentSeconds), silentSeconds }
}

export function meetingSoundWarningText({ status, lostAtSeconds }: MeetingSoundEvent) {
  return {
    text: getT(soundWatchWords).t(TEXT_KEYS[status], { at: clockText(lostAtSeconds) }),
    severity: status === 'failed' ? 'error' : 'warning',
  } as const
}
