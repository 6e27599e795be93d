/*
 * Drives the handler with made-up capture states and reads the outcome from the real meeting
 * store. A meeting has to be in the store before its handler is created, because the handler takes
 * the session id and the mode from there, so `startMeeting` does both in that order. The recorder
 * is only a mock of `getSessionId`.
 */
import { type CaptureState, createCaptureState } from '@renderer/lib/live/capture-state'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useMeetingStore } from './meeting-store'
import { createMeetingStateHandler } from './state-handler'

const meeting = useMeetingStore.getState
const line = (turnOrder: number, text: string) => ({ turnOrder, text, start: 2, end: 3.5, isFormatted: true })

function startMeeting({ isOfflineMode = false, meetingSessionId = 'first' } = {}) {
  meeting().startMeeting({
    meetingSessionId,
    title: null,
    detectionMethod: 'manual',
    isOfflineMode,
    awaitingCapture: true,
  })
  onTestFinished(meeting().reset)
  const recorder = { getSessionId: vi.fn<() => string | null>(() => 'stream') }
  const onUnexpectedEnd = vi.fn()
  const handler = createMeetingStateHandler(recorder, onUnexpectedEnd)
  // Fills in a fresh state on each call, so a field left out is really absent, and the status is
  // 'recording' unless given.
  const publish = (state: Partial<CaptureState>) => handler({ ...createCaptureState(), status: 'recording', ...state })
  return { publish, recorder, onUnexpectedEnd }
}

test.each([
  { isOfflineMode: true, startMs: 2000, endMs: 3500 },
  { isOfflineMode: false, startMs: 2, endMs: 3.5 },
])('lines become turns in milliseconds (on this computer: $isOfflineMode)', ({ isOfflineMode, ...times }) => {
  const { publish } = startMeeting({ isOfflineMode })
  const first = line(0, 'Good morning')
  publish({ segments: [first, line(1, 'Shall')] })
  const [kept] = meeting().transcriptTurns
  publish({ segments: [first, line(1, 'Shall we begin?')] })
  expect(meeting().transcriptTurns).toMatchObject([{ text: 'Good morning', ...times }, { text: 'Shall we begin?' }])
  expect(meeting().transcriptTurns[0]).toBe(kept)
})

test('the store follows a recording from its start, through an idle pause, to its end', () => {
  const { publish, recorder, onUnexpectedEnd } = startMeeting()
  publish({ status: 'connecting', startPhase: 'microphone' })
  expect(meeting()).toMatchObject({ awaitingCapture: true, startPhase: 'microphone' })
  // `startPhase` is missing here and must be cleared, not left at 'microphone'. The pause below
  // does the same to `partialLineId`.
  publish({ micLevel: 0.4, partialLineId: 'open' })
  expect(meeting()).toMatchObject({ awaitingCapture: false, startPhase: undefined, micLevel: 0.4 })
  publish({ status: 'paused', idleAutoPaused: true })
  expect(meeting()).toMatchObject({ status: 'paused', idleAutoPaused: true, partialLineId: undefined })
  publish({})
  expect(meeting().status).toBe('recording')

  meeting().stopMeeting()
  // After Stop the manager has no id any more, so the store must keep 'stream'. The late words
  // still count, but the error is no unexpected end, as the meeting is no longer live.
  recorder.getSessionId.mockReturnValue(null)
  publish({ status: 'error', segments: [line(0, 'Goodbye')] })
  expect(meeting()).toMatchObject({ streamingSessionId: 'stream', transcriptTurns: [{ text: 'Goodbye' }] })
  expect(onUnexpectedEnd).not.toHaveBeenCalled()
})

// An error counts only as a change from a running status. 'connecting' is not one, 'paused' is,
// and a second 'error' in a row is no change.
test.each([
  { statuses: ['connecting', 'error'], saves: 0 },
  { statuses: ['recording', 'error', 'error'], saves: 1 },
  { statuses: ['recording', 'paused', 'error'], saves: 1 },
] as const)('$statuses starts $saves saves', ({ statuses, saves }) => {
  const { publish, onUnexpectedEnd } = startMeeting()
  for (const status of statuses) publish({ status, error: 'The line is gone.' })
  expect(onUnexpectedEnd.mock.calls.map(([capture]) => capture.error)).toEqual(Array(saves).fill('The line is gone.'))
})

// The first handler still remembers 'first' while the store holds 'second', so it returns before
// it writes either the pause or the words.
test("the last meeting's recorder writes nothing into the next", () => {
  const { publish } = startMeeting()
  startMeeting({ meetingSessionId: 'second' })
  publish({ status: 'paused', segments: [line(0, 'Late words')] })
  expect(meeting()).toMatchObject({ status: 'recording', transcriptTurns: [] })
})

test('known voices are named until they are forgotten, and typed names stay, as do all names after the end', () => {
  const { publish } = startMeeting({ isOfflineMode: true })
  // A new object each time, since the name feed ignores voices that it saw last.
  const voices = () => ({}) as CaptureState['liveVoices']
  meeting().setOwnerSpeechName('Mara')
  meeting().setSpeakerName('C', 'Typed')
  publish({ liveVoices: voices(), liveSpeakerNames: { A: 'Anna', C: 'Carl' }, liveYouLabels: ['B'] })
  expect(meeting().speakerNames).toEqual({ A: 'Anna', B: 'Mara', C: 'Typed' })
  // A is no longer among the names and loses 'Anna'; B is unchanged, and C was typed, so 'Carl' is
  // passed over again.
  publish({ liveVoices: voices(), liveSpeakerNames: { C: 'Carl' }, liveYouLabels: ['B'] })
  expect(meeting().speakerNames).toEqual({ B: 'Mara', C: 'Typed' })
  // Without `liveVoices` the feed returns early, so the missing names do not count as forgotten.
  publish({ status: 'complete' })
  expect(meeting().speakerNames).toEqual({ B: 'Mara', C: 'Typed' })
})
