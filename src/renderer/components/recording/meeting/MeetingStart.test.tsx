import { type MeetingRow, meeting } from '@bridge/namespaces/meeting'
import { notes } from '@bridge/namespaces/notes'
import { offlineStreaming } from '@bridge/namespaces/offline/streaming'
import { recorder } from '@bridge/namespaces/recorder'
import { type RecordingKind, recording } from '@bridge/namespaces/recording'
import { tray } from '@bridge/namespaces/tray'
import { APIError } from '@renderer/lib/cloud/client'
import { useStartCollections } from '@renderer/lib/collections/start-collections'
import { createCaptureState } from '@renderer/lib/live/capture-state'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { translationChoiceKey } from '@renderer/lib/live/cloud/translation/store'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { localStore } from '@renderer/lib/local-store'
import { useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { useScreenEngineStore } from '@renderer/lib/screen/session/start-options'
import { resetUserStores } from '@renderer/lib/session/user-keys'
import { loadDesktopSettings, useDesktopSettingsStore } from '@renderer/lib/settings'
import { useMeetingScreenStore } from '@renderer/meeting/screen/start-store'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { pickLiveLanguage } from '@renderer/meeting/start/live-language'
import { openMeetingStart, openScreenStart } from '@renderer/meeting/start/open-start'
import { handleStartMeeting } from '@renderer/meeting/start/start-meeting'
import { fillStartScreen, offerCalendarEvent, useStartScreenStore } from '@renderer/meeting/start/start-screen-store'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes, setMeetingNotes } from '@renderer/meeting/state/notes'
import { useMeetingStartStore } from '@renderer/meeting/state/start-store'
import type { CalendarRecordEvent } from '@shared/calendar/auto-record'
import type { CollectionLabel } from '@shared/cloud/collections'
import { deferred } from '@shared/deferred'
import { AppError } from '@shared/errors'
import { HOUR } from '@shared/time/durations'
import { fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalMode, LITE } from '@test/pages/fake-local-mode'
import { SCREEN, WINDOW } from '@test/pages/fake-screen-capture'
import { lookElsewhere } from '@test/pages/look-elsewhere'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { MeetingStart } from './MeetingStart'

const button = (name: string) => page.getByRole('button', { name, exact: true })
const startButton = button('Start recording')
const CLOUD_READINESS = 'GET /streaming/readiness'
const rows = () => fakeDesktop.callsOf(meeting.start).flat()

async function open({
  isLocal = false,
  isReady = true,
  isCloudReady = true,
  mainKind = 'none' as RecordingKind,
  language = 'de',
} = {}) {
  const cloud = fakeCloud()
  cloud.answer(CLOUD_READINESS, json({ isReady: isCloudReady }))
  await storeSession()
  resetUserStores()
  await loadDesktopSettings()
  const computer = fakeLocalMode({ hasEngine: isReady, ready: isReady ? [LITE] : [] })
  fakeDesktop.settings = {
    show_local_mode: 'true',
    live_local_mode_default: `${isLocal}`,
    offline_meeting_stt_model: LITE,
  }
  useDesktopSettingsStore.setState({ values: { ...fakeDesktop.settings } })
  fakeDesktop.handle(recording.getState, () => ({ kind: mainKind, isOwner: false, interrupted: null }))
  fakeDesktop.handle(recording.focusOwner, () => ({ focused: true as const }))
  fakeDesktop.handle(meeting.start, (options) => ({ id: `m${rows().length}`, title: options?.title }) as MeetingRow)
  pickLiveLanguage(language)

  const inCloud = vi.spyOn(recordingManager, 'start').mockResolvedValue()
  const here = vi.spyOn(offlineRecordingManager, 'start').mockResolvedValue()
  onTestFinished(() => {
    vi.restoreAllMocks()
    useMeetingStore.getState().reset()
    useScreenRecordingStore.setState({ globalRecordingMode: 'none' })
  })
  return { cloud, computer, inCloud, here, ...render(<MeetingStart />) }
}

test('Start pressed twice starts one meeting, with what the screen says', async () => {
  const { inCloud, here } = await open()
  await page.getByLabelText('Title').fill(' Harbour bridge ')
  await page.getByRole('radio', { name: 'Microphone only' }).click()
  const form = startButton.element().closest('form')
  form?.requestSubmit()
  form?.requestSubmit()

  await expect.poll(() => inCloud.mock.calls).toMatchObject([['microphone', { language: 'de', speakerLabels: true }]])
  expect(rows()).toEqual([{ title: 'Harbour bridge', detectionMethod: 'manual', processingScope: 'cloud' }])
  expect(here).not.toHaveBeenCalled()
  await expect.element(startButton).toBeDisabled()
})

test('the cloud hears how many people to tell apart, who is invited, and into what to translate', async () => {
  const { inCloud, unmount } = await open()
  localStore.write(translationChoiceKey('target'), 'fi')
  useStartScreenStore.setState({
    event: { id: 'e', attendees: ['ana.silva@example.com', 'Ben', 'Small meeting room'] } as CalendarRecordEvent,
  })
  await page.getByRole('combobox', { name: 'People speaking' }).click()
  await page.getByRole('option', { name: 'Up to 4' }).click()
  await startButton.click()
  const told = {
    expectedSpeakers: 4,
    attendeeCount: 2,
    attendeeKeyterms: ['Ana Silva', 'Ben'],
    translationTarget: 'fi',
  }
  await expect.poll(() => inCloud.mock.calls).toMatchObject([['both', told]])
  unmount()

  await open()
  openMeetingStart()
  await expect.element(page.getByRole('combobox', { name: 'People speaking' })).toHaveTextContent('Up to 4')
})

test('an event gives nothing to the next meeting once it is over, refused or put aside', async () => {
  const now = Date.now()
  const pick = (startTime: number, pickedAt = now) => {
    const event = { id: 'e', title: 'Weekly', startTime, endTime: startTime + HOUR } as CalendarRecordEvent
    offerCalendarEvent(event, { id: 'c', name: 'Team' } as CollectionLabel, pickedAt)
  }
  const filledIn = () => {
    const { title, event, farEvent } = useStartScreenStore.getState()
    return { title, event, farEvent, collections: useStartCollections.getState().picked }
  }
  const nothing = { title: '', event: null, farEvent: null, collections: [] }

  await open()
  pick(now - 2 * HOUR, now - 2 * HOUR)
  expect(filledIn()).toMatchObject({ title: 'Weekly', collections: [{ id: 'c' }] })
  openMeetingStart()
  expect(filledIn()).toEqual(nothing)

  pick(now + 30 * HOUR)
  const question = page.getByRole('status').filter({ hasText: 'Record now under its name?' })
  await question.getByRole('button', { name: 'Dismiss' }).click()
  expect(filledIn()).toEqual(nothing)

  // A meeting starts by itself before the question is answered.
  const talk = { id: 'f', title: '1:1' } as CalendarRecordEvent
  for (const begun of [talk, null]) {
    pick(now + 30 * HOUR)
    fillStartScreen(begun)
    expect(filledIn()).toEqual({ ...nothing, title: begun?.title ?? '', event: begun })
  }

  pick(now)
  openMeetingStart()
  expect(filledIn()).toMatchObject({ title: 'Weekly', collections: [{ id: 'c' }] })
  await page.getByLabelText('Title').fill('Dentist')
  await button('Start ad-hoc meeting').click()
  await expect.poll(rows).toEqual([{ title: 'Dentist', detectionMethod: 'manual', processingScope: 'cloud' }])
  expect(filledIn().collections).toEqual([])
})

test('a meeting knows what it records when the start screen is back to the person’s own pick', async () => {
  const { inCloud } = await open()
  openMeetingStart('microphone')
  await startButton.click()
  await expect.poll(() => inCloud.mock.calls.map(([source]) => source)).toEqual(['microphone'])
  await expect.poll(() => useMeetingStartStore.getState().source).toBe('both')
  expect(useMeetingStore.getState().source).toBe('microphone')
})

test('the title has the focus on arrival, but never takes it from where the person has gone meanwhile', async () => {
  const first = await open()
  await expect.element(page.getByLabelText('Title')).toHaveFocus()
  first.unmount()

  const elsewhere = document.body.appendChild(document.createElement('button'))
  onTestFinished(() => elsewhere.remove())
  elsewhere.focus()
  await open()
  await expect.element(startButton).toBeVisible()
  expect(document.activeElement).toBe(elsewhere)
})

test('this computer is remembered, warmed up, and used without the cloud', async () => {
  const { inCloud, here } = await open({ language: 'multi' })
  await page.getByRole('radio', { name: /This computer/ }).click()
  await expect.poll(() => fakeDesktop.callsOf(offlineStreaming.prewarm).flat()).toContainEqual({ sttModelId: LITE })
  await startButton.click()

  await expect.poll(() => here.mock.calls).toEqual([[{ audioSource: 'both', sttModelId: LITE, language: 'auto' }]])
  expect(rows()).toMatchObject([{ processingScope: 'local' }])
  expect(useMeetingStore.getState()).toMatchObject({ status: 'recording', isOfflineMode: true })
  expect(fakeDesktop.settings.live_local_mode_default).toBe('true')
  expect(inCloud).not.toHaveBeenCalled()
})

test('the window of the last meeting is not waited for once it is closed', async () => {
  fakeDesktop.handle(recorder.getSources, () => [SCREEN])
  fakeDesktop.handle(recorder.resolveMeetingSource, () => ({
    kind: 'screen' as const,
    displayNumber: 1,
    source: SCREEN,
  }))
  await open()
  useScreenRecordingStore.setState({ selectedSource: WINDOW })
  onTestFinished(() => useScreenRecordingStore.setState({ selectedSource: null }))
  await page.getByRole('switch', { name: 'Also record my screen' }).click()
  await expect.element(button('Screen: Entire screen (Display 1)')).toBeVisible()
})

test('the way in by Screen Recording films one meeting, and the start says what; the switch is remembered', async () => {
  fakeDesktop.handle(recorder.getSources, () => [SCREEN, WINDOW])
  await open()
  useScreenRecordingStore.setState({ selectedSource: WINDOW })
  onTestFinished(() => useScreenRecordingStore.setState({ selectedSource: null }))
  const hint = page.getByText('Also recorded as a video: Budget 2027.')
  openScreenStart()
  await expect.element(hint).toBeVisible()
  openMeetingStart()
  await expect.element(hint).not.toBeInTheDocument()

  openScreenStart()
  await startButton.click()
  const screenSwitch = page.getByRole('switch', { name: 'Also record my screen' })
  await expect.element(screenSwitch).not.toBeChecked()
  await screenSwitch.click()
  openMeetingStart()
  await expect.element(hint).toBeVisible()
})

test('a quit does not wait for a meeting that still connects', async () => {
  const { inCloud } = await open()
  const connected = deferred()
  inCloud.mockReturnValueOnce(connected.promise)
  const quit = vi.fn()
  fakeDesktop.handle(recording.ackTerminate, quit)
  await startButton.click()
  await expect.poll(() => inCloud.mock.calls).toHaveLength(1)
  fakeDesktop.push(recording.onTerminateForQuit, 'user-quit-anyway')
  await expect.poll(() => quit.mock.calls).toHaveLength(1)
  connected.resolve()
})

test('Screen Recording leads to the meeting that runs, and leaves nothing behind for the next', () => {
  useScreenRecordingStore.setState({ globalRecordingMode: 'meeting' })
  onTestFinished(() => useScreenRecordingStore.setState({ globalRecordingMode: 'none' }))
  openScreenStart()
  expect(useMeetingScreenStore.getState().isPickerRequested).toBe(false)
})

test.each([
  { given: { mainKind: 'live' }, says: 'It runs in another window' },
  { given: { mainKind: 'screen' }, says: 'It runs in another window' },
] as const)('no meeting is made with $given', async ({ given, says }) => {
  await open(given)
  await startButton.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent(says)
  expect(rows()).toEqual([])
})

test('a language that the cloud cannot hear live leads to a screen recording in that language', async () => {
  await open({ language: 'sq' })
  await startButton.click()
  const refusal = page.getByRole('alert')
  await expect.element(refusal).toHaveTextContent('The cloud can’t transcribe Albanian live yet.')
  expect(rows()).toEqual([])
  await refusal.getByRole('button', { name: 'Record and upload' }).click()
  expect(useRecordHubStore.getState()).toMatchObject({ view: 'active', activeTab: 'screen' })
  expect(useScreenEngineStore.getState()).toMatchObject({ engine: 'cloud', language: 'sq' })
  await expect.element(refusal).not.toBeInTheDocument()
})

test('Start brings forward the meeting of another window', async () => {
  await open({ mainKind: 'meeting' })
  await startButton.click()
  await expect.poll(() => fakeDesktop.callsOf(recording.focusOwner)).toHaveLength(1)
  expect(rows()).toEqual([])
})

test('what was typed until a start is refused is stored, and goes to the next meeting', async () => {
  const { inCloud } = await open()
  const idle = { kind: 'none' as const, isOwner: false, interrupted: null }
  const state = deferred<typeof idle | { kind: 'live'; isOwner: boolean; interrupted: null }>()
  fakeDesktop.handle(recording.getState, () => state.promise)
  fakeDesktop.handle(notes.save, () => ({ saved: true as const }))
  fakeDesktop.handle(meeting.stop, () => ({
    stopped: true as const,
    closed: true,
    reason: 'closing-open-row' as const,
  }))
  await page.getByLabelText('Title').fill('Trees')
  await startButton.click()
  await userEvent.keyboard('Ask about the larch')
  state.resolve({ ...idle, kind: 'live' })
  await expect.poll(() => fakeDesktop.callsOf(meeting.stop)).toEqual([['m1', 'failed']])
  expect(rows()).toEqual([{ title: 'Trees' }])
  expect(fakeDesktop.callsOf(notes.save)).toEqual([['m1', 'Ask about the larch']])

  fakeDesktop.handle(recording.getState, () => idle)
  await startButton.click()
  await expect.poll(() => inCloud.mock.calls).toHaveLength(1)
  expect(rows().at(-1)).toMatchObject({ title: 'Trees', unstartedId: 'm1' })
  expect(getMeetingNotes()).toBe('Ask about the larch')
})

test('a computer that is not ready asks, and goes to the cloud only when told to', async () => {
  const { inCloud } = await open({ isLocal: true, isReady: false })
  await startButton.click()
  await button('Cancel').click()
  await startButton.click()
  await button('Set up').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  expect(rows()).toEqual([])

  await startButton.click()
  await button('Record on Cloud').click()
  await expect.poll(() => inCloud.mock.calls).toHaveLength(1)
  expect(fakeDesktop.settings.live_local_mode_default).toBe('true')
})

test('a cloud without a speech recognizer is not called ready, and picking it sets one up', async () => {
  const { cloud } = await open({ isReady: false, isCloudReady: false })
  await page.getByRole('radio', { name: /^Cloud.*Set up with one download$/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  cloud.answer(CLOUD_READINESS, json({ isReady: true }))
  await expect.element(page.getByRole('radio', { name: /^Cloud.*Ready$/ })).toBeVisible()
})

test('a start that a full disk refuses says so', async () => {
  await open({ isLocal: true })
  fakeDesktop.handle(meeting.start, () => Promise.reject(new Error('database or disk is full')))
  await startButton.click()
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent(
      /^This computer could not start transcribing, so nothing was recorded.\s*The disk is full. Free some/,
    )
})

test('a meeting that could not start is told to whoever is in another program', async () => {
  const { here } = await open({ isLocal: true })
  here.mockRejectedValue(new AppError('START_FAILED', 'no device'))
  const notified = lookElsewhere()
  await handleStartMeeting({ navigate() {}, engine: 'local' })
  await expect.poll(notified).toEqual(['This computer could not start transcribing, so nothing was recorded.'])
})

test.each([
  { when: 'during the meeting', stoppedAt: null, isTold: true },
  { when: 'at Stop', stoppedAt: 1, isTold: false },
])('a recorder that fails $when is an end by itself: $isTold', async ({ stoppedAt, isTold }) => {
  await open()
  const listen = vi.spyOn(recordingManager, 'setOnStateChange')
  vi.spyOn(recordingManager, 'stopAndGetBlob').mockResolvedValue(null)
  const notified = lookElsewhere()
  await handleStartMeeting({ navigate() {}, engine: 'cloud' })
  const publish = listen.mock.lastCall?.[0]
  publish?.({ ...createCaptureState(), status: 'recording' })
  useMeetingSession.setState({ stoppedAt })
  publish?.({ ...createCaptureState(), status: 'error', error: 'The line is gone.' })
  expect(notified()).toEqual(isTold ? ['The recording has ended by itself'] : [])
})

test('a failed start leaves no meeting, keeps title and notes, and offers a download and the cloud', async () => {
  const { computer, inCloud, here } = await open({ isLocal: true })
  here.mockImplementation(async () => {
    setMeetingNotes('Ask about the budget')
    computer.fail(LITE, 'missing')
    throw new AppError('MODEL_MISSING', 'MODEL_MISSING: /home/mara/model.bin')
  })
  await page.getByLabelText('Title').fill('Budget')
  await startButton.click()

  const alert = page.getByRole('alert')
  await expect.element(alert).toHaveTextContent('This computer could not start transcribing, so nothing was recorded.')
  await expect.element(alert).not.toHaveTextContent(/MODEL|mara/)
  await expect.element(startButton).toBeDisabled()
  expect(fakeDesktop.callsOf(meeting.stop)).toEqual([['m1', 'failed']])
  expect(fakeDesktop.callsOf(recording.setState).at(-1)).toEqual([{ kind: 'none', endedSessionId: 'm1' }])
  expect(fakeDesktop.callsOf(tray.updateRecordingState).at(-1)).toEqual([false])
  expect(useMeetingStore.getState().status).toBe('idle')

  await button('Download').click()
  expect(computer.downloads()).toEqual([LITE])
  await alert.getByRole('button', { name: 'Record on Cloud this time' }).click()
  await expect.poll(() => inCloud.mock.calls).toHaveLength(1)
  expect([useMeetingStore.getState().title, getMeetingNotes()]).toEqual(['Budget', 'Ask about the budget'])
  expect(rows().at(-1)).toMatchObject({ unstartedId: 'm1' })
})

test.each([
  {
    message: 'Network error: Could not reach http://localhost:1. (Failed to fetch)',
    status: 0,
    says: 'Check your connection',
  },
  { message: 'Too Many Requests', status: 429, says: 'wait a moment' },
  { message: 'Too many live recordings are running. End one and try again.', status: 429, says: 'End one' },
])('a cloud that answers "$message" is described in plain words', async ({ message, status, says }) => {
  const { inCloud } = await open()
  inCloud.mockRejectedValue(new APIError(message, status))
  await startButton.click()
  const alert = page.getByRole('alert')
  await expect.element(alert).toHaveTextContent(says)
  await expect.element(alert).not.toHaveTextContent(/http|fetch|Requests/)
})
