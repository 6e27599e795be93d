import { audio } from '@bridge/namespaces/audio'
import { liveDiscard } from '@bridge/namespaces/live-discard'
import { meeting } from '@bridge/namespaces/meeting'
import { notes } from '@bridge/namespaces/notes'
import { recording } from '@bridge/namespaces/recording'
import { tray } from '@bridge/namespaces/tray'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { type SaveEventBody, saveEvents } from '@renderer/meeting/save/events'
import { meetingSaveService } from '@renderer/meeting/save/service'
import { isSessionDiscarded } from '@renderer/meeting/state/discard-signal'
import { followedSaveSessionIds } from '@renderer/meeting/state/meeting-page'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { storeUnwrittenMarks } from '@renderer/meeting/state/moments'
import { getMeetingNotes, setMeetingNotes } from '@renderer/meeting/state/notes'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { expect, onTestFinished, test, vi } from 'vitest'
import { watchAutoEnd } from './auto-end'
import { hardDeleteDiscard, preserveDiscard, startDiscard, undoDiscard } from './discard'
import { handleEnhanceFailedChoice } from './enhance-failure'
import { handleStopMenuSelect } from './exit-choice'
import { useMeetingSession } from './session-store'
import { handleStopAndEnhance } from './stop-meeting'

const SAVED = { type: 'upload-complete', transcriptId: 'transcript', mediaId: 'media' } as const
const store = () => useMeetingStore.getState()

/** A cloud meeting of a minute whose recorder and save are played by the test. */
function runMeeting({ duration = 60, notes = 'Order the larch' } = {}) {
  const id = crypto.randomUUID()
  store().startMeeting({ meetingSessionId: id, title: 'Review', detectionMethod: 'manual' })
  store().updateCapture({ duration, streamingSessionId: 'stream' })
  setMeetingNotes(notes)
  onTestFinished(() => {
    store().reset()
    followedSaveSessionIds.clear()
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  return {
    id,
    stopRecorder: vi.spyOn(recordingManager, 'stopAndGetBlob').mockResolvedValue(new Blob(['sound'])),
    startPipeline: vi.spyOn(meetingSaveService, 'startPipeline').mockResolvedValue(),
    emit(...events: SaveEventBody[]) {
      for (const event of events) saveEvents.emit('save-event', { ...event, sessionId: id })
    },
  }
}

test('two Stops make one save, with the words that arrive while the recorder ends', async () => {
  const { id, stopRecorder, startPipeline } = runMeeting()
  let endRecorder = (_sound: Blob) => {}
  stopRecorder.mockReturnValue(
    new Promise((resolve) => {
      endRecorder = resolve
    }),
  )
  const stopping = handleStopAndEnhance()
  handleStopMenuSelect('save')
  await handleStopAndEnhance()
  expect([store().status, fakeDesktop.callsOf(tray.updateRecordingState)]).toEqual(['recording', []])

  store().appendTranscriptTurn({ text: 'Last words', speaker: 'A', startMs: 0, endMs: 900, isFinal: true })
  endRecorder(new Blob(['sound']))
  await stopping
  expect(startPipeline.mock.calls).toMatchObject([
    [{ meetingSessionId: id, streamingSessionId: 'stream', notes: 'Order the larch', transcriptText: 'A: Last words' }],
  ])
  expect([store().status, fakeDesktop.callsOf(tray.updateRecordingState)]).toEqual(['enhancing', [[false]]])
})

test.each([
  { name: 'is saved', stop: async () => new Blob(['sound']), saved: [[{ notes: expect.stringMatching(/Larch/) }]] },
  { name: 'fails to stop', stop: () => Promise.reject(new Error('The recorder broke')), saved: [] },
])('marks set while no editor was open are in the notes of a meeting that $name', async ({ stop, saved }) => {
  const { id, stopRecorder, startPipeline } = runMeeting({ notes: '- Order *it*' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  store().appendTranscriptTurn({ text: 'Larch, 2*3*4.', speaker: 'A', startMs: 9000, endMs: 9900, isFinal: true })
  for (const time of [5000, 10_000]) store().addBookmark(time)
  // In case the application never gets to the Stop.
  storeUnwrittenMarks()
  stopRecorder.mockImplementation(stop)
  await handleStopAndEnhance()
  const written = '- Order *it*\n\n[~00:05]\n\n[~00:10] Speaker A: “Larch, 2\\*3\\*4.”'
  expect([getMeetingNotes(), fakeDesktop.callsOf(notes.save)]).toEqual([written, [1, 2].map(() => [id, written])])
  expect(startPipeline.mock.calls).toMatchObject(saved)
})

test('a quit right after Stop waits until the next start could go on with the save', async () => {
  const { startPipeline, emit } = runMeeting()
  startPipeline.mockReturnValue(new Promise(() => {}))
  void handleStopAndEnhance()
  await expect.poll(() => startPipeline.mock.calls.length).toBe(1)
  const acknowledgements = () => fakeDesktop.callsOf(recording.ackTerminate).length
  fakeDesktop.push(recording.onTerminateForQuit, 'user-quit-anyway')
  await new Promise((resolve) => setTimeout(resolve))
  expect(acknowledgements()).toBe(0)
  emit({ type: 'upload-start' })
  await expect.poll(acknowledgements).toBe(1)
})

test('a stop that fails ends in an error, not in an endless wait', async () => {
  const { stopRecorder, startPipeline } = runMeeting()
  stopRecorder.mockRejectedValue(new Error('The recorder broke'))
  await handleStopAndEnhance()
  expect([store().status, startPipeline.mock.calls.length]).toEqual(['error', 0])
  expect(fakeDesktop.callsOf(tray.updateRecordingState)).toEqual([[false]])
})

const TEMPLATE = '# Decisions'

test.each([
  { notes: '', status: 'error', saves: [] },
  { notes: TEMPLATE, status: 'error', saves: [] },
  { notes: 'Order the larch', status: 'enhancing', saves: [[{ hasOnlyNotes: true, skipEnhance: true }]] },
])('a Stop that comes before any sound saves only what was typed: "$notes"', async ({ notes, status, saves }) => {
  const { stopRecorder, startPipeline } = runMeeting({ duration: 0, notes })
  store().addBookmark()
  useMeetingStore.setState({ lastInjectedScaffold: TEMPLATE })
  stopRecorder.mockResolvedValue(null)
  await handleStopAndEnhance()
  expect(store().status).toBe(status)
  expect(startPipeline.mock.calls).toMatchObject(saves)
})

const WITHOUT_SOUND = {
  sessionId: 'live',
  audioBlob: new Blob(),
  durationSec: 0,
  endedAt: 0,
  language: null,
  sttModelId: 'small',
  segments: [],
}
test.each([
  { name: 'before its devices were open', stopped: null },
  { name: 'after devices that never made a sound', stopped: WITHOUT_SOUND },
])('on this computer, what was typed in a meeting that ended $name waits for the next one', async ({ stopped }) => {
  const { id } = runMeeting({ duration: 0 })
  useMeetingStore.setState({ isOfflineMode: true })
  vi.spyOn(offlineRecordingManager, 'stop').mockResolvedValue(stopped)
  await handleStopAndEnhance()
  expect(fakeDesktop.callsOf(meeting.stop)[0]).toEqual([id, 'failed'])
  expect(fakeDesktop.callsOf(notes.save)).toEqual([[id, 'Order the larch']])
  expect(store().errorMessage).toMatch(/notes you typed are kept/)
})

test.each([
  { choice: 'enhance', duration: 12, isSingleStop: false, outcome: 'short-recording' },
  { choice: 'enhance', duration: 0, isSingleStop: false, outcome: 'with AI' },
  { choice: 'enhance', duration: 30, isSingleStop: false, outcome: 'with AI' },
  { choice: 'save', duration: 5, isSingleStop: false, outcome: 'without AI' },
  { choice: 'discard', duration: 5, isSingleStop: false, outcome: 'discard' },
  { choice: 'save', duration: 12, isSingleStop: true, outcome: 'with AI' },
  { choice: 'discard', duration: 12, isSingleStop: true, outcome: undefined },
] as const)('$choice at $duration s, single Stop $isSingleStop: $outcome', async ({ choice, outcome, ...given }) => {
  const { startPipeline } = runMeeting(given)
  handleStopMenuSelect(choice, given)
  const { question, stoppedAt } = useMeetingSession.getState()
  if (stoppedAt === null) return expect(question?.kind).toBe(outcome)
  await expect.poll(() => startPipeline.mock.calls).toHaveLength(1)
  expect(startPipeline.mock.calls[0]?.[0].skipEnhance ? 'without AI' : 'with AI').toBe(outcome)
})

test.each<{ name: string; events: SaveEventBody[]; ends: object }>([
  {
    name: 'enhanced',
    events: [SAVED, { type: 'enhance-complete', transcriptId: 'transcript', enhancedMarkdown: 'Worked out' }],
    ends: { status: 'completed', transcriptId: 'transcript', enhancedNotes: 'Worked out' },
  },
  { name: 'saved without AI', events: [SAVED], ends: { status: 'completed', enhancedNotes: 'Order the larch' } },
  {
    name: 'no model',
    events: [SAVED, { type: 'enhance-failed', error: 'No model', isFinal: true }],
    ends: { status: 'completed', enhancedNotes: 'Order the larch' },
  },
  { name: 'AI failed', events: [SAVED, { type: 'enhance-failed', error: 'Cut' }], ends: { status: 'enhancing' } },
  { name: 'nothing kept', events: [{ ...SAVED, nothingSaved: 'NO_SEGMENTS' }], ends: { status: 'error' } },
  { name: 'failed', events: [{ type: 'upload-failed', error: 'Offline', retryCount: 3 }], ends: { status: 'error' } },
  {
    name: 'failed, then sent again',
    events: [{ type: 'upload-failed', error: 'Offline', retryCount: 3 }, { type: 'upload-start' }, SAVED],
    ends: { status: 'completed', transcriptId: 'transcript' },
  },
  {
    name: 'discarded for want of sound',
    events: [{ type: 'upload-failed', error: 'audio_demoted_discard', retryCount: 3 }],
    ends: { status: 'idle' },
  },
])('the store follows its save without any view: $name', async ({ events, ends }) => {
  const { emit } = runMeeting()
  await handleStopAndEnhance()
  emit(...events, { type: 'pipeline-complete' })
  expect(store()).toMatchObject(ends)
  expect(fakeDesktop.callsOf(tray.updateFinalizingState).at(-1)).toEqual([{ active: false, percent: 0 }])
})

test("the end of an earlier meeting's save leaves the next meeting alone", async () => {
  const earlier = runMeeting()
  await handleStopAndEnhance()
  runMeeting()
  earlier.emit({ type: 'upload-failed', error: 'Offline', retryCount: 3 }, { type: 'pipeline-complete' })
  expect([store().status, followedSaveSessionIds.size]).toEqual(['recording', 0])
})

test.each([
  { choice: 'keep_raw', notes: 'Mine', kept: 'Mine' },
  { choice: 'keep_raw', notes: ' \n', kept: 'No notes were taken.' },
  {
    choice: 'save_as_is',
    notes: 'Mine',
    kept: 'Mine\n\n---\n\n<!--ai-start-->\n> The AI notes could not be written. Cut.\n>\n> Choose “Write again” to try once more.\n<!--ai-end-->\n',
  },
] as const)('after failed AI notes, $choice stores the chosen text', async ({ choice, notes, kept }) => {
  const { id, emit } = runMeeting({ notes })
  const complete = vi.spyOn(meetingSaveService, 'completeWithNotes').mockResolvedValue()
  await handleStopAndEnhance()
  emit(SAVED, { type: 'enhance-failed', error: 'Cut.' }, { type: 'pipeline-complete' })
  await handleEnhanceFailedChoice(choice)
  expect(store()).toMatchObject({ status: 'completed', enhancedNotes: kept })
  expect(complete.mock.calls).toEqual([[id, kept]])
})

test('a retry that cannot start asks again', async () => {
  const { emit } = runMeeting()
  vi.spyOn(meetingSaveService, 'retryEnhance').mockRejectedValue(new Error('No row'))
  await handleStopAndEnhance()
  emit(SAVED, { type: 'enhance-failed', error: 'Cut.' })
  await handleEnhanceFailedChoice('retry')
  expect([store().status, useMeetingSession.getState().enhanceFailure]).toEqual(['enhancing', 'Cut.'])
})

test.each([
  { name: 'Undo', end: undoDiscard, status: 'recording', unmarked: 1, released: 0 },
  { name: 'a window that goes away', end: preserveDiscard, status: 'idle', unmarked: 0, released: 1 },
])('after $name, a late timer deletes nothing', async ({ end, status, unmarked, released }) => {
  const { id } = runMeeting()
  const release = vi.spyOn(recordingManager, 'discard').mockResolvedValue()
  fakeDesktop.handle(audio.getBackupStatus, () => ({ isOpen: true, filePath: 'active.wav', sizeBytes: 44 }))
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  startDiscard()
  await end()
  await hardDeleteDiscard()

  expect([store().status, isSessionDiscarded(id), release.mock.calls.length]).toEqual([status, false, released])
  expect([fakeDesktop.callsOf(audio.discardBySession), fakeDesktop.callsOf(meeting.discard)]).toEqual([[], []])
  expect(fakeDesktop.callsOf(audio.markDiscardPending)).toEqual([['active.wav']])
  expect(fakeDesktop.callsOf(audio.clearDiscardPending)).toHaveLength(unmarked)
  expect(fakeDesktop.callsOf(liveDiscard.cancel)).toHaveLength(unmarked)
})

test('a closed call is noticed at the tenth silent check, until somebody speaks', async () => {
  runMeeting()
  fakeDesktop.handle(meeting.checkStillActive, () => false)
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const seen: boolean[] = []
  onTestFinished(watchAutoEnd((hasEnded) => seen.push(hasEnded)).stop)
  await vi.advanceTimersByTimeAsync(10 * 30_000)
  store().updateCapture({ micLevel: 0.1 })
  await vi.advanceTimersByTimeAsync(30_000)
  expect(seen).toEqual([...Array(9).fill(false), true, false])
})
