/** Feeds the meeting store from the recording manager that captures the meeting. It needs no view. */

import type { CaptureState, CaptureStatus } from '@renderer/lib/live/capture-state'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import type { LiveRecorder } from '@renderer/lib/live/live-recorder'
import type { StateListener } from '@renderer/lib/live/state-publisher'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import type { LiveSegment } from '@shared/recordings/live-segment'
import { type Milliseconds, toMilliseconds } from '@shared/time/durations'
import { isLiveMeetingStatus, type TranscriptTurn } from './meeting-state'
import { useMeetingStore } from './meeting-store'

type EndListener = (capture: CaptureState) => void

/** The manager of the meeting in the store. */
export function getMeetingRecorder(): LiveRecorder {
  return useMeetingStore.getState().isOfflineMode ? offlineRecordingManager : recordingManager
}

/** A handler works until its meeting leaves the store: the last words arrive after Stop. */
export function isMeetingHandlerInstalled(): boolean {
  return useMeetingStore.getState().status !== 'idle'
}

/** Call it after `startMeeting` and before the manager's start. The next meeting's handler replaces it. */
export function installMeetingStateHandler({ onUnexpectedEnd }: { onUnexpectedEnd: EndListener }): void {
  const recorder = getMeetingRecorder()
  recorder.setOnStateChange(createMeetingStateHandler(recorder, onUnexpectedEnd))
  useScreenRecordingStore.getState().setGlobalRecordingMode('meeting')
}

/** For the meeting that is in the store now. A failed start is no unexpected end: its caller gets the error. */
export function createMeetingStateHandler(
  recorder: Pick<LiveRecorder, 'getSessionId'>,
  onUnexpectedEnd: EndListener,
): StateListener {
  const { meetingSessionId, isOfflineMode } = useMeetingStore.getState()
  const feedTurns = createTurnFeed(isOfflineMode ? toMilliseconds : (time) => time)
  const feedNames = createNameFeed()
  let lastStatus: CaptureStatus = 'connecting'

  return (state) => {
    const meeting = useMeetingStore.getState()
    if (meeting.meetingSessionId !== meetingSessionId) return
    const { status, segments, speakerRelabels } = state
    const wasRunning = lastStatus === 'recording' || lastStatus === 'paused'
    const isNewStatus = status !== lastStatus
    lastStatus = status

    feedTurns(segments)
    feedNames(state)
    if (speakerRelabels) meeting.applySpeakerRelabels(speakerRelabels)
    meeting.updateCapture({
      ...captureFields(state),
      // The save still needs the id when the manager has let go of it.
      streamingSessionId: recorder.getSessionId() ?? meeting.streamingSessionId,
      awaitingCapture: meeting.awaitingCapture && status !== 'recording',
    })

    if (!isNewStatus) return
    if (status === 'paused') meeting.pauseMeeting()
    if (status === 'recording') meeting.resumeMeeting()
    if (status === 'error' && wasRunning && isLiveMeetingStatus(meeting.status)) onUnexpectedEnd(state)
  }
}

/** A fresh state leaves out its optional fields, and those have to be cleared in the store. */
const OPTIONAL_FIELDS = {
  startPhase: undefined,
  idleCause: undefined,
  pauseEndsAt: undefined,
  audioCaptureStoppedReason: undefined,
  audioSourceDegradedReason: undefined,
  partialSpeaker: undefined,
  partialTailTurnId: undefined,
  partialTailTurnOrder: undefined,
  partialLineId: undefined,
  partialLineTurnOrder: undefined,
  partialStartMs: undefined,
} satisfies Partial<CaptureState>

function captureFields({ status, error, segments, transcript, speakerRelabels, ...fields }: CaptureState) {
  return { ...OPTIONAL_FIELDS, ...fields }
}

/** The managers never change a published list or line, so only new objects have to reach the store. */
function createTurnFeed(toMs: (time: number) => Milliseconds): (segments: readonly LiveSegment[]) => void {
  const fed = new WeakSet<object>()
  return (segments) => {
    if (fed.has(segments)) return
    fed.add(segments)
    for (const segment of segments) {
      if (fed.has(segment)) continue
      fed.add(segment)
      useMeetingStore.getState().updateTranscriptTurnByTurnOrder(toTurn(segment, toMs))
    }
  }
}

/**
 * Names the labels whose voices are known. The name goes when the voice is forgotten, and a typed one stays. After the
 * recording nothing tells of voices any more, and the names are about to be saved.
 */
function createNameFeed(): (state: CaptureState) => void {
  let lastVoices: CaptureState['liveVoices']
  let given: Record<string, string> = {}
  return ({ liveVoices, liveSpeakerNames, liveYouLabels = [] }) => {
    if (!liveVoices || liveVoices === lastVoices) return
    lastVoices = liveVoices
    const { speakerNames, autoNamedSpeakerLabels, ownerSpeechName, setSpeakerName } = useMeetingStore.getState()
    const own = ownerSpeechName ? liveYouLabels.map((label) => [label, ownerSpeechName]) : []
    const names: Record<string, string> = { ...Object.fromEntries(own), ...liveSpeakerNames }
    for (const label of Object.keys({ ...given, ...names })) {
      const isTyped = speakerNames[label] && !autoNamedSpeakerLabels[label]
      if (names[label] !== given[label] && !isTyped) setSpeakerName(label, names[label] ?? '', 'auto')
    }
    given = names
  }
}

function toTurn(
  { start, end, isFormatted, ...line }: LiveSegment,
  toMs: (time: number) => Milliseconds,
): TranscriptTurn {
  return { ...line, startMs: toMs(start), endMs: toMs(end), isFinal: true }
}
