/*
 * Tests the page of a running meeting, and the hosts mounted above the pages, in a real browser.
 * Most tests write a state into the meeting store and wait for what the page then shows; others
 * use keys, drags and window sizes. Stores and the preview's pace live outside React, so hooks put
 * them back between tests. Each test therefore begins with a recording at 1400 by 900, unless it
 * resets the store itself.
 */
import { offline } from '@bridge/namespaces/offline'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { reportLivePreviewPace, resetLivePreviewPace } from '@renderer/lib/live/device/preview-pace'
import { saveEvents } from '@renderer/meeting/save/events'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { followedSaveSessionIds } from '@renderer/meeting/state/meeting-page'
import type { MeetingState } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { isLiveLocalMeetingQuiet } from '@renderer/meeting/state/quiet-meeting'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { Profiler } from 'react'
import { flushSync } from 'react-dom'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { LiveTranscript } from './feed/LiveTranscript'
import { START_PHASE_SLOW_MS } from './header/start-phase-line'
import MeetingHosts from './MeetingHosts'
import { MeetingLive, type MeetingLiveProps } from './MeetingLive'

/**
 * The store merges these changes, so fields set earlier in a test stay until they are overwritten
 * or the store is reset.
 */
const setMeeting = (changes: Partial<MeetingState>) => useMeetingStore.setState(changes)
const turn = (speaker?: string) => ({ speaker, text: 'Hello', startMs: 0, endMs: 0, isFinal: true })
const shown = (text: string | RegExp) => expect.element(page.getByText(text)).toBeVisible()

/**
 * Read while the module loads, before the first hook changes the viewport, so that afterEach can
 * restore the size the run began with.
 */
const SIZE = { width: innerWidth, height: innerHeight }
beforeEach(async () => {
  await page.viewport(1400, 900)
  setMeeting({ status: 'recording' })
})
afterEach(async () => {
  useMeetingStore.getState().reset()
  resetLivePreviewPace(null)
  await page.viewport(SIZE.width, SIZE.height)
})

/**
 * MeetingLive fills a flex column, so the wrapper gives it one with the height of the window. The
 * slots are spread last and replace the defaults.
 */
const live = (slots: Partial<MeetingLiveProps> = {}) => (
  <div className="flex flex-col" style={{ height: '100vh' }}>
    <MeetingLive
      title="Review"
      controls={null}
      transcript={<p>The words</p>}
      notes={<textarea aria-label="My notes" />}
      ask={<textarea aria-label="My question" className="text-read" />}
      {...slots}
    />
  </div>
)

test('the line under the title names the start step, then who speaks', async () => {
  // The phase began exactly the slow limit ago, so the line already adds that it is still working.
  setMeeting({ awaitingCapture: true, startPhase: 'connecting', startPhaseSinceMs: Date.now() - START_PHASE_SLOW_MS })
  render(live())
  await shown('Connecting to the cloud… Still working.')
  // A start one minute ahead keeps the wait below the slow limit, and the pattern's end makes sure
  // that nothing follows the ellipsis.
  setMeeting({ startPhase: 'model', startPhaseSinceMs: Date.now() + 60_000 })
  await shown(/Loading the speech model…$/)

  // 3723.9 seconds are one hour, two minutes and 3.9 seconds, shown as 1:02:03 with the fraction
  // dropped. No partial text is there yet, so the line says that it listens.
  setMeeting({ awaitingCapture: false, duration: 3723.9, transcriptTurns: [turn('A'), turn('B'), turn()] })
  await shown('Listening')
  await expect.element(page.getByRole('timer')).toHaveTextContent('1:02:03')
  // The latest turn has no speaker, so the name comes from B, the last turn that has one.
  setMeeting({ partialTranscript: 'and', speakerNames: { B: 'Tomás' } })
  await shown('Tomás is speaking')
  // Voices that are told apart live know it before there is a turn of theirs.
  setMeeting({ speakerNames: { B: 'Tomás', C: 'Ann' }, liveSpeakerNames: { C: 'Ann' }, liveSpeakingNow: 'C' })
  await shown('Ann is speaking')
  // Null means that voices are told apart but none is known to speak now. The line must not fall
  // back to B.
  setMeeting({ liveSpeakingNow: null })
  await shown('Somebody is speaking')
  setMeeting({ status: 'paused' })
  await shown(/^Paused/)
})

test('the strip names a voice as its turns do', async () => {
  // The override 'Mara' wins over the letter A, while B has no name and is shown by its letter.
  setMeeting({ transcriptTurns: [{ ...turn('A'), speakerOverride: 'Mara' }, turn('B')] })
  render(live())
  await expect.element(page.getByRole('img', { name: 'Who has spoken: Mara and Speaker B' })).toBeVisible()
})

test('an empty transcript says that it listens only while it does', async () => {
  setMeeting({ awaitingCapture: true })
  render(<LiveTranscript onAddToNotes={() => {}} />)
  await shown('No words yet')
  setMeeting({ awaitingCapture: false })
  await shown('Listening...')
  setMeeting({ status: 'paused' })
  await shown('No words yet')
})

test('a screen reader hears each change of state once, also when the meeting’s page has gone', async () => {
  // The hook before each test has already set a recording, and the steps below must begin without
  // one.
  useMeetingStore.getState().reset()
  const { container } = render(<MeetingHosts />)
  const region = container.querySelector('[aria-live]')
  const saved = { type: 'upload-complete', sessionId: 'm', transcriptId: 't', mediaId: 'a' } as const
  // Each step holds a change and the words it must bring; null means that the region keeps the
  // element it had. The steps run in order on one store, so each builds on the state left by those
  // before.
  const steps: [change: () => void, heard: string | null][] = [
    [() => setMeeting({ meetingSessionId: 'm', status: 'recording', awaitingCapture: true }), null],
    [() => setMeeting({ awaitingCapture: false }), 'Recording started'],
    [() => setMeeting({ duration: 5, transcriptTurns: [turn('A')] }), null],
    [() => setMeeting({ status: 'paused' }), 'Recording paused'],
    [() => setMeeting({ status: 'recording' }), 'Recording resumed'],
    [() => useMeetingSession.setState({ stoppedAt: Date.now() }), 'Recording stopped'],
    [() => useMeetingStore.getState().reset(), null],
    [() => saveEvents.emit('save-event', { ...saved, nothingSaved: 'EMPTY_AUDIO' }), null],
    [() => saveEvents.emit('save-event', saved), 'Recording saved'],
    [() => saveEvents.emit('save-event', { ...saved, sessionId: 'earlier' }), 'Recording saved'],
    [() => saveEvents.emit('save-event', { ...saved, sessionId: 'of another day' }), null],
  ]
  // Only saves of followed sessions are told: 'm' and 'earlier' are heard, 'of another day' is
  // not. The set is shared by the module, so it is emptied afterwards.
  for (const id of ['m', 'earlier']) followedSaveSessionIds.add(id)
  onTestFinished(() => followedSaveSessionIds.clear())
  for (const [change, heard] of steps) {
    const before = region?.firstChild
    // Makes React commit the change at once, so that the region can be compared right after it.
    flushSync(change)
    // Compares the element and not its text, since 'Recording saved' comes twice in a row and must
    // count as heard both times.
    expect(region?.firstChild === before ? null : region?.textContent).toBe(heard)
  }
})

test('the meters and the timer redraw nothing else', async () => {
  setMeeting({ transcriptTurns: [turn('A')] })
  const onRender = vi.fn()
  const transcript = (
    <Profiler id="transcript" onRender={onRender}>
      <LiveTranscript onAddToNotes={() => {}} />
    </Profiler>
  )
  const { container } = render(live({ transcript }))
  await shown('Hello')
  // Collects each node whose attributes or children change from here on, after the page has first
  // been drawn.
  const changed: Node[] = []
  new MutationObserver((records) => changed.push(...records.map(({ target }) => target))).observe(container, {
    subtree: true,
    attributes: true,
    childList: true,
  })
  // Drops the renders of the mount, so that only those caused by the new levels would count.
  onRender.mockClear()

  useMeetingStore.getState().updateCapture({ micLevel: 0.1, systemLevel: 0.01, duration: 5 })
  // Waiting for the meter shows that the update has reached the page; without it the two checks
  // below could pass too early.
  await expect.element(page.getByRole('meter', { name: 'Microphone level' })).toHaveAttribute('aria-valuenow', '9')
  expect(onRender).not.toHaveBeenCalled()
  // Changes inside the header are expected, as the timer and the meters are there. Any node
  // outside it fails the test.
  expect(changed.filter((node) => !container.querySelector('header')?.contains(node))).toEqual([])
})

test('what was typed survives every layout, and a request for Ask puts the cursor there', async () => {
  const { rerender } = render(live())
  const [notes, question] = [page.getByLabelText('My notes'), page.getByLabelText('My question')]
  await notes.fill('Larch')
  // The textareas keep their own text, so a layout that mounted them anew would lose 'Larch'. The
  // same tree is rendered again here, and only askRequest is new.
  rerender(live({ askRequest: 1 }))
  await expect.element(question).toHaveFocus()
  await expect.element(notes).not.toBeVisible()

  await page.getByRole('button', { name: 'Show Notes and Ask together' }).click()
  await expect.element(notes).toBeVisible()
  // At this width there is room for everything side by side, so no handle is left to drag. The
  // narrow window after it goes back to tabs.
  await page.viewport(2400, 900)
  await expect.poll(() => page.getByRole('separator').elements()).toEqual([])
  await expect.element(question).toBeVisible()
  await page.viewport(640, 900)
  await page.getByRole('tab', { name: 'Notes' }).click()
  await expect.element(notes).toHaveValue('Larch')
})

test('the handles follow keys and drags, within bounds, and are remembered', async () => {
  const first = render(live())
  const width = page.getByRole('separator', { name: 'Width of the notes' })
  const split = page.getByRole('separator', { name: 'Height of the notes' })
  await page.getByRole('button', { name: 'Show Notes and Ask together' }).click()
  await split.click()
  // End goes to the bound, ArrowDown pushes against it and must not pass it, and Shift with
  // ArrowUp steps back. The 0.7 expected at the end of the test comes from this.
  await userEvent.keyboard('{End}{ArrowDown}{Shift>}{ArrowUp}{/Shift}')
  await width.click()
  await userEvent.keyboard('{Home}{ArrowRight}{Shift>}{ArrowLeft}{/Shift}')
  await expect.element(width).toHaveAttribute('aria-valuenow', '384')
  await userEvent.dragAndDrop(width, page.getByText('The words'), { targetPosition: { x: 5, y: 5 } })
  // Read before the unmount, as the drag towards the transcript should have stopped at this
  // largest width.
  const widest = width.element().getAttribute('aria-valuemax')

  // A fresh mount has no state of its own, so both values must come from what was stored.
  first.unmount()
  render(live())
  await expect.element(width).toHaveAttribute('aria-valuenow', widest)
  await expect.element(split).toHaveAttribute('aria-valuenow', '0.7')
})

test('the text of Ask grows in steps up to the largest size', async () => {
  render(live())
  await page.getByRole('tab', { name: 'Ask' }).click()
  const larger = page.getByRole('button', { name: 'Larger text' })
  for (const size of [18, 20, 24]) {
    await larger.click()
    await expect.element(page.getByLabelText('My question')).toHaveStyle({ fontSize: `${size}px` })
  }
  await expect.element(larger).toBeDisabled()
  // Three presses leave a single stored setting that holds the last size.
  expect(Object.values(fakeDesktop.settings)).toEqual(['24'])
})

test('with the preview off a notice takes the transcript’s place, until the main process reports it live', async () => {
  // The handler only accepts the request and reports no pace. The notice must therefore stay after
  // the press, until the report further down says that the preview no longer stands aside.
  fakeDesktop.handle(offline.streaming.setPreviewLive, () => ({ ok: true }))
  setMeeting({ isOfflineMode: true })
  resetLivePreviewPace('s1')
  reportLivePreviewPace({ sessionId: 's1', steppedAside: true, reason: 'off' })
  // The negative tabIndex lets code put the focus on the section, which takes it over from the
  // button that vanishes with the notice.
  const { unmount } = render(live({ transcript: <section tabIndex={-1}>The words</section> }))
  await page.getByRole('button', { name: 'Show live preview' }).click()
  await shown('Live preview is off')
  expect(fakeDesktop.callsOf(offline.streaming.setPreviewLive)).toEqual([[{ sessionId: 's1', live: true }]])
  await expect.element(page.getByLabelText('My notes')).toBeVisible()
  reportLivePreviewPace({ sessionId: 's1', steppedAside: false, reason: 'asked' })
  // The button that was pressed is gone.
  await expect.element(page.getByText('The words')).toHaveFocus()

  // The page's effect raises this flag for a local meeting and its cleanup lowers it, so leaving
  // the page must clear it even while the meeting goes on.
  expect(isLiveLocalMeetingQuiet()).toBe(true)
  unmount()
  expect(isLiveLocalMeetingQuiet()).toBe(false)
})

test('warnings fold away, but not the urgent ones, and a new one unfolds them', async () => {
  // With the plain warning from the slot, these two make the three notices that the button counts.
  setMeeting({ audioSourceDegraded: true, audioSourceDegradedReason: 'mic-ended', isReconnecting: true })
  render(live({ warnings: <p>A plain one</p> }))
  await page.getByRole('button', { name: '3 notices' }).click()
  await expect.element(page.getByText('A plain one')).not.toBeVisible()
  await shown('The microphone is gone')
  const isKept = page.getByText('The sound is still being recorded')
  await expect.element(isKept).toBeInTheDocument()

  // The attempt number only rewords a notice that is already there, while the stalled safety copy
  // is a new one and unfolds the row. It also removes the sentence that the sound is still being
  // recorded.
  setMeeting({ localBackupStalled: true, reconnectAttempt: 2 })
  await shown('Reconnecting... (attempt 2)')
  await shown('The safety copy')
  await expect.element(isKept).not.toBeInTheDocument()
})

test('a recovery that fails says so, and the next stop starts afresh', async () => {
  // The recovery stays pending until the test rejects it, so that the disabled button can be seen
  // in between.
  let fail = (_: Error) => {}
  const recovery = new Promise<boolean>((_, reject) => {
    fail = reject
  })
  vi.spyOn(recordingManager, 'tryResumeAudioCapture').mockReturnValue(recovery)
  setMeeting({ audioCaptureStopped: true })
  render(<MeetingHosts />)
  await page.getByRole('button', { name: 'Recover' }).click()
  await expect.element(page.getByRole('button', { name: 'Recovering…' })).toBeDisabled()
  fail(new Error('closed'))
  await expect.element(page.getByRole('alert')).toHaveTextContent('stopped arriving. It could not be recovered')

  // The flag falls and rises again to make a second stop. The pattern ends right after the
  // button's word, so the failure text of the first stop must be gone.
  setMeeting({ audioCaptureStopped: false })
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  setMeeting({ audioCaptureStopped: true, audioCaptureStoppedReason: 'recorder-error' })
  await expect.element(page.getByRole('alert')).toHaveTextContent(/an error\.Recover$/)
})
