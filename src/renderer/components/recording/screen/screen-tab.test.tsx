/*
 * Drives the screen recording tab in a browser page, with fakes for the cloud, the desktop bridge
 * and the screen capture. open() puts the stores into a known state, renders the tab beside its
 * hosts and registers the clean-up; record() then leads to a running recording. From there the
 * tests act through buttons, keys, calls of screenRecording or events pushed over the fake bridge,
 * and look at the store, the address, the toasts and the calls the bridge received. A test that
 * needs other contents in the recording store sets them after open(), which resets that store.
 */
import { flowOverlays } from '@bridge/namespaces/flow-overlays'
import { notifications } from '@bridge/namespaces/notifications'
import { recorder } from '@bridge/namespaces/recorder'
import { type RecordingKind, recording } from '@bridge/namespaces/recording'
import { tray } from '@bridge/namespaces/tray'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { screenStartEngineFor, screenStartLanguageFor } from '@renderer/lib/recording/screen-start-choices'
import { screenRecording, useScreenStartStore } from '@renderer/lib/screen/session/screen-recording'
import { useScreenEngineStore } from '@renderer/lib/screen/session/start-options'
import { resetUserStores } from '@renderer/lib/session/user-keys'
import { loadDesktopSettings } from '@renderer/lib/settings'
import { putMeetingVideoLink, removeMeetingVideoLink } from '@renderer/meeting/screen/links'
import { AppError } from '@shared/errors'
import { fakeCloud } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeScreenCapture, WINDOW } from '@test/pages/fake-screen-capture'
import { lookElsewhere } from '@test/pages/look-elsewhere'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import ScreenHosts from './ScreenHosts'
import { ScreenRecordingTab } from './ScreenRecordingTab'

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const state = () => useScreenRecordingStore.getState()

/**
 * Prepares one test and returns the fake capture. The source is what counts as chosen already, or
 * null for nothing; mainKind is the kind of recording that the bridge reports as running.
 */
async function open({ source = WINDOW as typeof WINDOW | null, mainKind = 'none' as RecordingKind } = {}) {
  fakeCloud()
  await loadDesktopSettings()
  const capture = fakeScreenCapture()
  fakeDesktop.handle(recording.getState, () => ({ kind: mainKind, isOwner: false, interrupted: null }))
  // The initial state wipes what an earlier test left, such as a session or screenshots. Both
  // sounds are off, so the picture alone is recorded.
  useScreenRecordingStore.setState({
    ...useScreenRecordingStore.getInitialState(),
    selectedSource: source,
    audioConfig: { microphone: false, systemAudio: false },
  })
  useScreenStartStore.setState({ isStarting: false, problem: null })
  const address = location.hash
  location.hash = '#/record'
  // stop() comes first, for it can move the page to the editor, and would otherwise overwrite the
  // restored address. It also ends the recording of a test that leaves one running.
  onTestFinished(async () => {
    await screenRecording.stop()
    location.hash = address
  })
  render(
    <>
      <ScreenHosts />
      <ScreenRecordingTab />
    </>,
  )
  return capture
}

/**
 * Starts a recording and waits until it can be stopped. It needs a chosen source and no earlier
 * recording that still waits for an answer; otherwise a question comes before the Stop button.
 */
async function record() {
  await button('Record').click()
  await expect.element(button('Stop')).toBeVisible()
}

test('a window is picked by keyboard, recorded with screenshots, and opens in the editor', async () => {
  await open({ source: null })
  useScreenEngineStore.setState({ engine: 'cloud', language: 'de' })
  // With no source chosen, Record leads to the picker instead of starting.
  await button('Record').click()
  await expect.element(button('Screen 1')).toBeVisible()
  // The search text is typed in two parts, so that the composing key falls into the middle of it.
  await userEvent.keyboard('bu')
  // Chooses a word of an input method.
  const search = page.getByRole('searchbox')
  // While an input method composes, the arrow belongs to its own list of words, so the focus has
  // to stay in the search field. The later ArrowDown is a plain one, and moves on to the result
  // that Enter picks.
  search.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', isComposing: true, bubbles: true }))
  await expect.element(search).toHaveFocus()
  await userEvent.keyboard('dg{ArrowDown}{Enter}')
  // Picking hands the focus back to Record, so the next Enter starts the recording without a
  // mouse.
  await expect.element(button('Record')).toHaveFocus()
  await userEvent.keyboard('{Enter}')

  await expect.element(page.getByText('Recording started')).toBeInTheDocument()
  // One call with its list of arguments: the chosen window was prepared once.
  expect(fakeDesktop.callsOf(recorder.prepareCapture)).toEqual([[WINDOW.id, '']])
  expect(fakeDesktop.callsOf(tray.updateRecordingState)).toEqual([[true]])
  await button('Screenshot').click()
  await expect.element(page.getByRole('button', { name: /^Screenshot at/ })).toBeVisible()
  await button('Pause').click()
  await expect.element(page.getByText('Paused. Nothing is being recorded.')).toBeVisible()
  await expect.element(page.getByText('Recording paused')).toBeInTheDocument()
  await button('Resume').click()
  await button('Stop').click()

  // The editor opens after the work that Stop sets off, so the address is polled.
  await expect.poll(() => location.hash).toBe('#/screen-editor/s1')
  await expect.element(page.getByText('Recording saved')).toBeInTheDocument()
  // The engine and language set before the recording are found again under the id of its session.
  expect([screenStartEngineFor('s1'), screenStartLanguageFor('s1')]).toEqual(['cloud', 'de'])
  expect(state()).toMatchObject({
    phase: 'editing',
    globalRecordingMode: 'none',
    session: { sessionId: 's1', duration: 12 },
    screenshots: [{ id: 'shot-1', width: 320, dataUrl: expect.stringContaining('data:image/png') }],
  })
  // Just the last call counts here: whatever the tray was told in between, it ends with no
  // recording.
  expect(fakeDesktop.callsOf(tray.updateRecordingState).at(-1)).toEqual([false])
})

// Each row blocks the start in its own way: the first two through what the bridge reports, the
// third through the phase in the store.
test.each([
  { given: { mainKind: 'meeting' }, says: 'Stop the meeting first.' },
  { given: { mainKind: 'live' }, says: 'Stop the live recording first.' },
  {
    given: { phase: 'processing' },
    says: 'Your last screen recording is still being finished. Try again in a moment.',
  },
] as const)('no recording begins with $given', async ({ given, says }) => {
  const { request } = await open(given)
  const toasts = watchToasts()
  // Set after open(), which would put the phase back to its initial value.
  if ('phase' in given) useScreenRecordingStore.setState(given)
  // Called directly, so that the answer of start() itself can be checked along with the toast.
  expect(await screenRecording.start()).toBe('not-started')
  expect(toasts()).toEqual([`error: A recording is already running. ${says}`])
  expect(request).not.toHaveBeenCalled()
  // Leaves the processing phase before the clean-up of open() calls stop().
  state().setPhase('idle')
})

test('a window that closes ends the recording, which is finished and kept', async () => {
  const { closeWindow } = await open()
  const toasts = watchToasts()
  await record()
  // Nobody presses Stop here. The end of the capture alone has to lead through the same finish:
  // the editor opens, and the recording is converted once.
  closeWindow()
  await expect.poll(() => location.hash).toBe('#/screen-editor/s1')
  expect(toasts()).toEqual([expect.stringMatching(/^error: The screen recording has ended. .*is kept\.$/)])
  expect(fakeDesktop.callsOf(recorder.convertToMp4)).toEqual([['s1']])
})

test('a recorded window that is minimised or closed is told of on any page', async () => {
  await open()
  await record()
  const toasts = watchToasts()
  // The bridge pushes the state of the window while the recording goes on. The second expectation
  // lists the warning alone, so the toast read before must not be in it again.
  fakeDesktop.push(recorder.onCaptureWindowState, 'minimised')
  expect(toasts()).toEqual([expect.stringMatching(/^info: The recorded window is minimised/)])
  fakeDesktop.push(recorder.onCaptureWindowState, 'gone')
  expect(toasts()).toEqual([expect.stringMatching(/^warning: The recorded window was closed/)])
})

// The first row has no picture to save; the second has one, but saving it fails. Both need their
// own words.
test.each([
  { problem: 'gives no picture', picture: null, says: /There was no picture to take/ },
  {
    problem: 'finds the disk full',
    picture: { dataUrl: 'data:image/png;base64,AA==', timestamp: 0, width: 1, height: 1 },
    says: /The screenshot was not saved/,
  },
])('a screenshot from the floating card that $problem says so there too', async ({ picture, says }) => {
  await open()
  await record()
  const toasts = watchToasts()
  lookElsewhere()
  // Set for both rows. Without a picture the message about the missing one is still expected, not
  // the one about saving.
  fakeDesktop.handle(recorder.saveScreenshot, () => Promise.reject(new Error('ENOSPC')))
  // Replaces the real capture, so that the row decides which picture comes out. The recorder is
  // shared by the tests, hence the restore at the end.
  const takeScreenshot = vi.spyOn(screenRecording.recorder, 'captureScreenshot').mockResolvedValue(picture)
  onTestFinished(() => takeScreenshot.mockRestore())
  // The card comes soon after the recording has begun.
  await expect.poll(() => fakeDesktop.callsOf(flowOverlays.publish).length).toBeGreaterThan(0)
  // Stands for the press on the card, which reaches the page as a command over the bridge.
  fakeDesktop.push(flowOverlays.onRecorderCommand, 'mark')
  await expect.poll(toasts).toEqual([expect.stringMatching(says)])
  // The second argument of the notification is its body. It has to say the same as the toast, for
  // whoever has another window in front.
  expect(fakeDesktop.callsOf(notifications.show).map(([, body]) => body)).toEqual([expect.stringMatching(says)])
})

test('a recording that can’t be finished says so, and the next one can start', async () => {
  await open()
  fakeDesktop.handle(recorder.convertToMp4, () => Promise.reject(new Error('no space')))
  await record()
  await button('Stop').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^The recording could not be finished\. It is kept/)
  // The conversion still fails at this point. Reaching the Stop button again shows that the failed
  // finish left neither a stuck phase nor a question behind.
  await record()
})

test('a start that is stopped at once says that there is nothing to keep', async () => {
  await open()
  // The code NOT_FOUND separates an empty recording from a failed conversion: the plain error in
  // the test above promises that the recording is kept, while here there is none.
  fakeDesktop.handle(recorder.convertToMp4, () => Promise.reject(new AppError('NOT_FOUND', 'Nothing was recorded')))
  await record()
  await button('Stop').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Nothing was recorded\. Start/)
})

test('the last recording is forgotten when its user signs out', async () => {
  await open()
  await record()
  await screenRecording.stop()
  // Makes sure that there is a session to forget, or the check after the reset would prove
  // nothing.
  expect(state().session).not.toBeNull()
  resetUserStores()
  expect(state()).toMatchObject({ session: null, selectedSource: null, phase: 'idle' })
})

test('whoever has left the page is not taken away from it', async () => {
  await open()
  const toasts = watchToasts()
  await record()
  // The address changes while the recording runs. Finishing must then leave it alone and tell of
  // the result in a toast instead of opening the editor.
  location.hash = '#/transcripts'
  await screenRecording.stop()
  expect([location.hash, toasts()]).toEqual(['#/transcripts', ['success: Your screen recording is ready.']])
})

test('the video of a meeting, seen in the editor, is no recording that waits for an answer', async () => {
  await open()
  // The same kind of session makes Record ask first in the next test. Here the link below names it
  // as the video of a meeting, so record() gets to the Stop button without a question.
  const session = { sessionId: 's0', tempWebmPath: '/s0.webm', mp4Path: null, duration: 754, mimeType: null }
  const ids = {
    meetingSessionId: 'm',
    screenSessionId: 's0',
    streamingSessionId: null,
    mediaId: null,
    transcriptId: null,
  }
  putMeetingVideoLink({ ...ids, engine: 'local', title: '', state: 'kept-local', createdAt: Date.now(), updatedAt: 0 })
  // The next test uses the session id s0 too. With this link left behind, its question would not
  // appear.
  onTestFinished(() => removeMeetingVideoLink('m'))
  useScreenRecordingStore.setState({ session })
  await record()
})

test('a last recording that is only here is kept, unless the person discards it', async () => {
  await open()
  fakeDesktop.handle(recorder.discardRecording, () => ({ discarded: 'stored' as const }))
  // The duration is in seconds: 754 is 12 times 60 plus 34, which the discard question shows as
  // 12:34.
  const last = { sessionId: 's0', tempWebmPath: '/s0.webm', mp4Path: null, duration: 754, mimeType: null }
  useScreenRecordingStore.setState({ session: last })
  await button('Record').click()
  await button('Discard it').click()
  await expect.element(page.getByText(/^Its 12:34 of picture and sound/)).toBeVisible()
  await button('Cancel').click()
  // Cancel closes the question and leaves the session as it was, so keeping it can still be
  // chosen.
  expect(state().session).toEqual(last)
  await button('Keep it and record').click()
  await expect.element(button('Stop')).toBeVisible()
  // Neither opening the question nor going on to record may discard anything.
  expect(fakeDesktop.callsOf(recorder.discardRecording)).toEqual([])
})
