/*
 * Drives the shared meeting store through its actions and checks the effects at its edges: the
 * state itself, the calls that reach the faked desktop bridge, and the names kept in
 * `localStorage`. Each test begins in a freshly started meeting `m1`, so the one about typing
 * before a meeting resets the store first. Captions and stored names follow the store through
 * subscriptions, which is why some tests act on the store and then look at those neighbours.
 */
import { liveCaptions } from '@bridge/namespaces/live-captions'
import { meeting } from '@bridge/namespaces/meeting'
import { recording } from '@bridge/namespaces/recording'
import { feedLiveCaptions } from '@renderer/lib/live/caption-feed'
import { createCaptureState } from '@renderer/lib/live/capture-state'
import { resetUserStores } from '@renderer/lib/session/user-keys'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { catchEarlyNotes } from './early-notes'
import type { TranscriptTurn } from './meeting-state'
import { useMeetingStore } from './meeting-store'
import { getMeetingNotes } from './notes'
import { useMeetingStartStore } from './start-store'
import { forgetStrayNames } from './stored-names'

/**
 * This is the getter, not a snapshot: every action sets a new state object, so the tests call
 * `store()` again after each step.
 */
const store = useMeetingStore.getState
const names = () => store().transcriptTurns.map(({ speakerOverride }) => speakerOverride)

/**
 * Goes through the upsert, so hearing the same `turnOrder` again updates that turn instead of
 * adding one.
 */
function hear(turnOrder: number, fields: Partial<TranscriptTurn> = {}): void {
  const turn = { turnOrder, text: 'hello', speaker: 'A', startMs: 0, endMs: 1, isFinal: true }
  store().updateTranscriptTurnByTurnOrder({ ...turn, ...fields })
}

// Starting replaces the whole state, which clears the turns, names and bookmarks of the test
// before.
beforeEach(() => store().startMeeting({ meetingSessionId: 'm1', title: 'Weekly', detectionMethod: 'manual' }))

describe('the course of a meeting', () => {
  test('is told to the main process, and its row is closed once', () => {
    store().pauseMeeting()
    store().resumeMeeting()
    store().stopMeeting()
    // Resume acts only from `paused`. Without that check a late press would turn a running save
    // back into a recording.
    store().resumeMeeting()
    expect(store().status, 'a late Resume').toBe('enhancing')
    store().setError('offline')
    // Stop after a failed save goes back to `enhancing`, but the status was `error`, not live, so
    // the row is not closed a second time.
    store().stopMeeting()
    store().completeMeeting('t1')

    // Sent twice: once by `setError` and once by `completeMeeting`. Stopping sends nothing here,
    // as its caller has that duty.
    const ended = { kind: 'none', endedSessionId: 'm1' }
    expect(fakeDesktop.callsOf(recording.setState).flat()).toEqual([
      { kind: 'meeting', meetingSessionId: 'm1', title: 'Weekly', startedAt: expect.any(Number), paused: false },
      { paused: true },
      { paused: false },
      ended,
      ended,
    ])
    expect(fakeDesktop.callsOf(meeting.stop)).toEqual([['m1']])
    expect(store()).toMatchObject({ status: 'completed', transcriptId: 't1' })
  })

  test('leaves nothing to the next one', () => {
    hear(0)
    store().setSpeakerName('A', 'Ada')
    store().addBookmark()
    store().updateCapture({ startPhase: 'model', idleCause: 'quiet', partialLineId: 'line' })
    const next = { meetingSessionId: 'm2', title: null, detectionMethod: 'app' } as const
    // An `undefined` field is dropped before the merge. Otherwise it would overwrite the default
    // empty list of attendees.
    store().startMeeting({ ...next, attendees: undefined })

    expect(store()).toEqual({ ...useMeetingStore.getInitialState(), ...next, status: 'recording' })
    expect(localStorage.getItem('meeting-speaker-names:m1')).toBeNull()
  })

  test('outlasts a sign-out until it has ended', () => {
    store().stopMeeting()
    // Sign-out clears a meeting only in `completed` or `error`, so the first call leaves the
    // running save alone and the second one resets the store.
    resetUserStores()
    expect(store().status).toBe('enhancing')
    store().completeMeeting('t1')
    resetUserStores()
    expect(store()).toEqual(useMeetingStore.getInitialState())
  })
})

test('what was typed for a meeting that never began is not in that of the next person', () => {
  store().reset()
  catchEarlyNotes()
  document.execCommand('insertText', false, 'Ask about the larch')
  // The sign-out falls between the typing and the next start, so the early text must be gone
  // before `m2` could take it over.
  resetUserStores()
  store().startMeeting({ meetingSessionId: 'm2', title: null, detectionMethod: 'manual' })
  expect(getMeetingNotes()).toBe('')
})

test('what the recording manager repeats reaches no subscriber', () => {
  const repeat = () => {
    hear(0, { ownerByMic: true })
    hear(1, { lineId: undefined })
    store().updateCapture({ duration: 3, startPhase: 'model' })
    store().setIsReconnecting(false, 2)
  }
  store().setOwnerSpeechName('Me')
  // The first round makes real changes. The listener comes later, so it hears only what the second
  // round would wrongly publish.
  repeat()
  store().setTurnSpeakerOverride(1, 'Ben')
  // The second round brings turn 1 as `hello` again while it shows `hullo`. That must count as a
  // repeat and must not undo the correction.
  store().correctTranscriptTurn(1, 'hullo')
  const listener = vi.fn()
  onTestFinished(useMeetingStore.subscribe(listener))

  repeat()
  expect(listener).not.toHaveBeenCalled()
  // The attempt was given as 2, but it is stored as 0 while nothing is reconnecting.
  expect(store()).toMatchObject({ reconnectAttempt: 0, startPhaseSinceMs: expect.any(Number) })
})

test("a turn's name and correction survive the words that follow", () => {
  hear(100_005, { text: 'hello Eve' })
  store().setTurnSpeakerOverride(100_005, ' Ben ')
  // A correction finds its turn by position in the list, here 0, whereas a name goes by turn
  // order, here 100005.
  store().correctTranscriptTurn(0, 'hello Yves')
  hear(100_005, { text: 'hello Eve and all' })

  expect(store().transcriptTurns).toMatchObject([{ text: 'hello Yves and all', speakerOverride: 'Ben' }])
  expect(localStorage.getItem('meeting-speaker-overrides:m1')).toBe('{"100005":"Ben"}')
})

test('names that a crash has left behind go once nothing is being recorded', async () => {
  store().setSpeakerName('A', 'Ada')
  const answer = (kind: 'meeting' | 'none') =>
    fakeDesktop.handle(recording.getState, () => ({ kind, isOwner: false, interrupted: null }))
  // The store holds `m1` as recording throughout. Only the main process's answer changes, and it
  // decides whether the names go.
  answer('meeting')
  await forgetStrayNames()
  expect(localStorage.getItem('meeting-speaker-names:m1')).toBe('{"A":"Ada"}')
  answer('none')
  await forgetStrayNames()
  expect(localStorage.getItem('meeting-speaker-names:m1')).toBeNull()
})

test("the owner's name yields to a typed name, not to an automatic one, and stays off a cleared turn", () => {
  hear(0, { ownerByMic: true })
  store().setOwnerSpeechName('Me')
  hear(1, { ownerByMic: true })
  store().setSpeakerName('A', 'Ada', 'auto')
  // One turn was heard before the owner's name was set and one after it. Both carry it, and the
  // automatic `Ada` does not displace it.
  expect(names()).toEqual(['Me', 'Me'])

  store().setTurnSpeakerOverride(0, null)
  store().setSpeakerName('A', 'Ada')
  expect(names()).toEqual([undefined, undefined])
  expect(localStorage.getItem('meeting-speaker-names:m1')).toBe('{"A":"Ada"}')

  // A blank name removes the label's name, so turn 1 is the owner's again. Turn 0 was cleared by
  // hand and stays without a name.
  store().setSpeakerName('A', '  ', 'auto')
  hear(0, { ownerByMic: true })
  expect(names()).toEqual([undefined, 'Me'])
  expect([store().speakerNames, store().autoNamedSpeakerLabels]).toEqual([{}, {}])
})

// Each letter is the label of the turn at that position. In `AAAB` to `CCAB` two of A's three
// turns move to C, so `Ada` follows them. In `AAB` to `CAB` it is one of two, which is no
// majority, and she stays. A label that already has a name keeps it, and when two names head for C
// the first one gets it.
test.each([
  { name: 'most turns move', before: 'AAAB', after: 'CCAB', moved: { C: 'Ada', B: 'Ben' } },
  { name: 'half of them move', before: 'AAB', after: 'CAB', moved: { A: 'Ada', B: 'Ben' } },
  { name: 'two labels swap', before: 'AB', after: 'BA', moved: { B: 'Ada', A: 'Ben' } },
  { name: 'the new label has a name', before: 'AB', after: 'BB', moved: { A: 'Ada', B: 'Ben' } },
  { name: 'both go to one label', before: 'AB', after: 'CC', moved: { C: 'Ada', B: 'Ben' } },
])('typed names after a speaker revision: $name', ({ before, after, moved }) => {
  for (const [turnOrder, speaker] of [...before].entries()) hear(turnOrder, { speaker })
  store().setSpeakerName('A', 'Ada')
  store().setSpeakerName('B', 'Ben')
  const relabels = [...after]
    .map((to, turnOrder) => ({ turnOrder, from: before[turnOrder], to }))
    .filter(({ from, to }) => from !== to)

  store().applySpeakerRelabels(relabels)
  // The very same array is passed again, and the store skips it by identity.
  store().applySpeakerRelabels(relabels)
  expect(store().speakerNames).toEqual(moved)
})

test('a bookmark takes the time of the meeting, and is marked once it is in the notes', () => {
  // The capture counts in seconds and a bookmark in milliseconds, so 65 becomes 65,000.
  store().updateCapture({ duration: 65 })
  const { id } = store().addBookmark()
  store().addBookmark(70_500)
  store().markBookmarksInNotes([id])
  expect(store().bookmarks).toMatchObject([
    { timestampMs: 65_000, inNotes: true },
    { timestampMs: 70_500, inNotes: false },
  ])
})

test('the names of a meeting are in its own captions, and not in those of the next recording', () => {
  const segments = [{ text: 'one', start: 0, end: 1, turnOrder: 0, isFormatted: true, speaker: 'A' }]
  const capture = { ...createCaptureState(), segments }
  store().setSpeakerName('A', 'Mara')
  feedLiveCaptions('cloud', { ...capture, status: 'recording' })
  feedLiveCaptions('cloud', { ...capture, status: 'complete' })
  // The stopped meeting still holds `Mara` for label A, but its status is no longer live, so the
  // captions lose the names before the next recording uses A.
  store().stopMeeting()
  feedLiveCaptions('local-1', { ...capture, status: 'recording' })
  feedLiveCaptions('local-1', { ...capture, status: 'complete' })

  const shownNames = fakeDesktop.callsOf(liveCaptions.publish).map(([, frame]) => frame?.lines[0]?.speaker?.name)
  // `null` is a speaker without a name, while `undefined` means that the completed recording shows
  // no line with a speaker.
  expect(shownNames).toEqual(['Mara', undefined, null, undefined])
})

test('the start screen gets back the sources that were picked, not those that a way in implied', () => {
  const start = useMeetingStartStore.getState
  start().pickSource('microphone')
  // `setSource` changes the current source but not the remembered pick, so restoring brings back
  // `microphone`.
  start().setSource('both')
  start().restoreSource()
  expect(start().source).toBe('microphone')
})
