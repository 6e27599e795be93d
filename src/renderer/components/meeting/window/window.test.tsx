import { meeting, meetingScreenshots } from '@bridge/namespaces/meeting'
import { notifications } from '@bridge/namespaces/notifications'
import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { getT } from '@renderer/lib/i18n'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { PAGE_ID } from '@renderer/lib/navigation/page-focus'
import { watchSilence } from '@renderer/meeting/capture/silence-watch'
import { useMeetingScreenLive } from '@renderer/meeting/screen/live-store'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { meetingExitChoice } from '@renderer/meeting/state/exit'
import { registerMeetingPage } from '@renderer/meeting/state/meeting-page'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { MINUTE, SECOND } from '@shared/time/durations'
import { FakeCaptureGraph } from '@test/pages/fake-capture-graph'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { WINDOW } from '@test/pages/fake-screen-capture'
import { lookElsewhere } from '@test/pages/look-elsewhere'
import { render, renderHook } from '@test/pages/render'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import MeetingHosts from '../live/MeetingHosts'
import { ExitMenu } from './exit/ExitMenu'
import { nearestTurnIndex } from './jump-to-moment'
import { ScreenCaptureModal } from './notes/ScreenCaptureModal'
import { applyScaffold, mergeTemplateHeadings } from './notes/scaffold'
import { useScreenshots } from './notes/use-screenshots'
import { AudioSilenceBanner } from './notices/AudioSilenceBanner'
import { MeetingWarnings } from './notices/MeetingWarnings'
import { formatSavedAgo } from './notices/SaveStatusBadge'
import { EndedMeeting } from './saved/EndedMeeting'
import { EnhanceFailedDecisionModal } from './saved/EnhanceFailedDecisionModal'
import { useHandOffOnLeave } from './saved/use-hand-off-on-leave'
import { windowWords } from './words'

function runMeeting() {
  useMeetingStore.getState().startMeeting({ meetingSessionId: 'm', title: 'Review', detectionMethod: 'manual' })
  onTestFinished(useMeetingStore.getState().reset)
}

function fakeTime() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
}

test('untouched notes follow the template, and typed ones are only added to', () => {
  runMeeting()
  const template = (...headings: string[]) => ({
    name: '',
    emoji: '',
    meeting_context: '',
    sections_json: headings.map((heading) => ({ heading, description: '' })),
  })
  let notes = ''
  const editor = {
    getMarkdown: () => notes,
    setMarkdown(markdown: string) {
      notes = markdown
    },
  }
  const pick = (picked: ReturnType<typeof template> | null) => [applyScaffold(editor, picked), notes]

  expect([pick(template('Plan')), pick(template('Risks', ' ')), pick(template('')), pick(null)]).toEqual([
    [true, '# Plan'],
    [true, '# Risks'],
    [true, '# Risks'],
    [true, ''],
  ])
  pick(template('Plan'))
  notes += '\n\nLarch'
  expect([pick(template('Risks')), pick(null)]).toEqual([
    [false, '# Plan\n\nLarch'],
    [true, '# Plan\n\nLarch'],
  ])
  mergeTemplateHeadings(editor, template('plan', 'Risks'))
  expect(notes).toBe('# Plan\n\nLarch\n\n# Risks')
})

test('a time leads to the nearest turn, and to the earlier of two', () => {
  const turns = [0, 60_000, 62_000].map((startMs) => ({ startMs }))
  expect([61_000, 61_001, 9e6].map((atMs) => nearestTurnIndex(turns, atMs))).toEqual([1, 2, 2])
  expect(nearestTurnIndex([], 0)).toBe(-1)
})

test.each([
  { press: { metaKey: true, altKey: true, key: 'ß', code: 'KeyS' }, choice: 'save' },
  { press: { ctrlKey: true, shiftKey: true, key: 'D', code: 'KeyD' }, choice: 'discard' },
  { press: { ctrlKey: true, shiftKey: true, key: 'Enter' }, choice: 'enhance' },
  { press: { metaKey: true, key: 's', code: 'KeyS' }, choice: null },
  { press: { shiftKey: true, key: 'Enter' }, choice: null },
])('the key $press.key chooses $choice', ({ press, choice }) => {
  expect(meetingExitChoice(new KeyboardEvent('keydown', press))).toBe(choice)
})

test('the age of a save', () => {
  expect([-1, 4900, 5000, 59_000, 61_000].map((ms) => formatSavedAgo(ms, getT(windowWords).t))).toEqual([
    'Saved just now',
    'Saved just now',
    'Saved 5 seconds ago',
    'Saved 59 seconds ago',
    'Saved 1 minute ago',
  ])
})

test('a request opens the Stop menu and chooses nothing; a very short recording is better just saved', async () => {
  runMeeting()
  const onSelect = vi.fn()
  const menu = (openRequest: number) => (
    <ExitMenu onSelect={onSelect} openRequest={openRequest} disabled={false}>
      <button type="button">Stop</button>
    </ExitMenu>
  )
  render(menu(0)).rerender(menu(1))
  await expect.element(page.getByRole('menuitem', { name: /Stop & Save/ })).toHaveTextContent('Recommended')
  useMeetingStore.getState().updateCapture({ duration: 300 })
  await expect.element(page.getByText('Recommended')).not.toBeInTheDocument()
  await page.getByRole('menuitem', { name: /Discard recording/ }).click()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  expect(onSelect.mock.calls).toEqual([['discard']])
})

test('a click into the notes closes the Stop menu, and what is typed next goes into the notes', async () => {
  render(
    <>
      <textarea />
      <ExitMenu onSelect={() => {}} openRequest={0} disabled={false}>
        <button type="button">Stop</button>
      </ExitMenu>
    </>,
  )
  await page.getByRole('button', { name: 'Stop' }).click()
  await page.getByRole('textbox').click()
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await userEvent.keyboard('a b c')
  await expect.element(page.getByRole('textbox')).toHaveValue('a b c')
})

test('the page of a meeting that has ended takes no focus from somebody who types beside it', async () => {
  render(
    <>
      <input ref={(field) => field?.focus()} />
      <main id={PAGE_ID}>
        <EndedMeeting>Notes</EndedMeeting>
      </main>
    </>,
  )
  await expect.element(page.getByRole('heading', { level: 1 })).toBeVisible()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
})

test('after failed AI notes Enter tries again, and Escape or no answer keep the own notes', async () => {
  fakeTime()
  const onChoice = vi.fn()
  render(<EnhanceFailedDecisionModal friendlyError="Cut." onChoice={onChoice} />)
  await expect.element(page.getByRole('button', { name: 'Retry now' })).toHaveFocus()
  await userEvent.keyboard('{Enter}{Escape}')
  vi.advanceTimersByTime(30_000)
  expect(onChoice.mock.calls.flat()).toEqual(['retry', 'keep_raw', 'keep_raw'])
})

test('a silent source is warned of until it sounds or the warning is closed, also when that was seen from another page', async () => {
  runMeeting()
  fakeTime()
  onTestFinished(watchSilence())
  const { unmount } = render(<AudioSilenceBanner />)
  vi.advanceTimersByTime(70_000)
  await expect.element(page.getByText('The other side cannot be heard')).toBeVisible()
  await page.getByRole('button', { name: 'Dismiss' }).first().click()
  await expect.element(page.getByText('Your microphone hears nothing')).not.toBeInTheDocument()

  unmount()
  useMeetingStore.getState().updateCapture({ systemLevel: 0.1 })
  vi.advanceTimersByTime(4000)
  useMeetingStore.getState().updateCapture({ systemLevel: 0 })
  const { container } = render(<AudioSilenceBanner />)
  vi.advanceTimersByTime(70_000)
  await expect.poll(() => container.textContent).toBe('')
})

test('an idle meeting says on every page how long it has been quiet, and that it has paused itself', async () => {
  runMeeting()
  useMeetingStore.getState().updateCapture({ idleWarning: true, idleCause: 'quiet' })
  render(<MeetingHosts />)
  await expect.element(page.getByText('for 10 minutes. The recording pauses after 5 more.')).toBeVisible()
  expect(page.getByText('No sound arrives').query()).toBeNull()
  useMeetingStore.getState().updateCapture({ idleWarning: false, idleAutoPaused: true, idleCause: 'no-sound' })
  await expect.element(page.getByText('nobody spoke for 15 minutes')).toBeVisible()
  await expect.element(page.getByText('No sound arrives')).toBeVisible()

  const pauseEndsAt = new Date(2027, 0, 4, 15, 40).getTime()
  useMeetingStore.getState().updateCapture({ idleAutoPaused: false, idleCause: undefined, pauseEndsAt })
  await expect.element(page.getByText('It ends at 3:40')).toBeVisible()
  useMeetingSession.setState({ stoppedAt: Date.now() })
  await expect.element(page.getByRole('button', { name: 'Resume' })).not.toBeInTheDocument()
})

test('a lost microphone and a call that has ended are told on every page, and in another program once they last', async () => {
  runMeeting()
  lookElsewhere()
  const notified = () => fakeDesktop.callsOf(notifications.show).map(([, text]) => text)
  fakeDesktop.handle(meeting.checkStillActive, () => false)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  render(<MeetingHosts />)
  const isLost = page.getByText('The microphone is gone')
  const hasEnded = page.getByText('The meeting application has closed')

  const { updateCapture } = useMeetingStore.getState()
  updateCapture({ audioSourceDegraded: true, audioSourceDegradedReason: 'mic-ended' })
  await expect.element(isLost).toBeVisible()
  await vi.advanceTimersByTimeAsync(3 * SECOND)
  updateCapture({ audioSourceDegraded: false })
  await expect.element(isLost).not.toBeInTheDocument()
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(notified()).toEqual([])

  updateCapture({ audioSourceDegraded: true, audioSourceDegradedReason: 'mic-ended' })
  await expect.element(isLost).toBeVisible()
  const leavePage = registerMeetingPage()
  // The meeting's own page has a banner for it.
  await expect.element(isLost).not.toBeInTheDocument()
  leavePage()
  await expect.element(isLost).toBeVisible()
  await vi.advanceTimersByTimeAsync(5 * MINUTE)
  await expect.element(hasEnded).toBeVisible()
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(notified()).toEqual([expect.stringContaining('The microphone'), expect.stringContaining('has closed')])
  await page.getByRole('button', { name: 'Keep recording' }).click()
  await expect.element(hasEnded).not.toBeInTheDocument()
})

test.each([
  { pause: 'on this computer is told', state: { isOfflineMode: true }, isTold: true },
  {
    pause: 'at its length limit, which has a strip of its own, is not told',
    state: { isOfflineMode: true, idleAutoPaused: true },
    isTold: false,
  },
  { pause: 'in the cloud, which asks by itself, is not told', state: { isOfflineMode: false }, isTold: false },
])('a pause $pause once the call has ended, and its silence does not count after it', async ({ state, isTold }) => {
  runMeeting()
  useMeetingStore.setState(state)
  fakeDesktop.handle(meeting.checkStillActive, () => false)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  render(<MeetingHosts />)
  await vi.advanceTimersByTimeAsync(MINUTE)
  await expect.poll(() => fakeDesktop.callsOf(meeting.checkStillActive).length).toBeGreaterThan(0)
  useMeetingStore.getState().pauseMeeting()
  await vi.advanceTimersByTimeAsync(10 * MINUTE)
  await expect.poll(() => page.getByText('still paused').query() !== null).toBe(isTold)
  useMeetingStore.getState().resumeMeeting()
  await vi.advanceTimersByTimeAsync(4 * MINUTE)
  expect(page.getByText('The meeting application has closed').query()).toBeNull()
  await vi.advanceTimersByTimeAsync(MINUTE)
  await expect.element(page.getByText('The meeting application has closed')).toBeVisible()
})

test('a meeting on the default microphone offers once the one that calls use', async () => {
  const devices = [
    { deviceId: 'default', groupId: 'a', label: 'Default - Webcam' },
    { deviceId: 'communications', groupId: 'b', label: 'Communications - Microphone (Jabra)' },
    { deviceId: 'jabra', groupId: 'b', label: 'Microphone (Jabra)' },
  ].map((device) => ({ ...device, kind: 'audioinput' }) as MediaDeviceInfo)
  const graph = new FakeCaptureGraph()
  const spies = [
    vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue(devices),
    vi.spyOn(recordingManager, 'getCaptureGraph').mockReturnValue(graph),
  ]
  onTestFinished(() => {
    for (const spy of spies) spy.mockRestore()
    return graph.close()
  })
  runMeeting()
  useMeetingStore.getState().updateCapture({ micDeviceLabel: 'Default - Webcam' })
  render(<MeetingWarnings />)

  const offer = page.getByText('Your calls use Jabra')
  await expect.element(offer).toBeVisible()
  await page.getByRole('button', { name: 'Switch microphone' }).click()
  await expect.element(offer).not.toBeInTheDocument()
  expect(graph.micSwitches).toEqual(['jabra'])

  // As after a visit to another page.
  const countListings = () => spies[0]?.mock.settledResults.length ?? 0
  const before = countListings()
  render(<MeetingWarnings />)
  await expect.poll(countListings).toBeGreaterThan(before)
  expect(offer.query()).toBeNull()
  useMeetingStore.setState({ meetingSessionId: 'next' })
  await expect.element(offer.first()).toBeVisible()
})

test('a screenshot shows what the meeting’s video records, and the chosen display once that has ended', async () => {
  fakeDesktop.handle(meetingScreenshots.captureScreen, () => null)
  Object.defineProperty(screen, 'isExtended', { value: true, configurable: true })
  onTestFinished(() => {
    Reflect.deleteProperty(screen, 'isExtended')
    useMeetingScreenLive.setState(useMeetingScreenLive.getInitialState())
  })
  const { result } = renderHook(() => useScreenshots(null))
  const canChoose = () => 'onToggleScreenshotDisplay' in result.current.actions
  useMeetingScreenLive.setState({ live: 'm', source: WINDOW })
  await expect.poll(canChoose).toBe(false)
  result.current.actions.onScreenshot?.()
  useMeetingScreenLive.setState({ live: null })
  await expect.poll(canChoose).toBe(true)
  result.current.actions.onScreenshot?.()
  expect(fakeDesktop.callsOf(meetingScreenshots.captureScreen).map(([sourceId]) => sourceId)).toEqual([
    WINDOW.id,
    undefined,
  ])
})

test('a screenshot has the time at which its button was pressed, however long it takes to choose a part', async () => {
  runMeeting()
  useMeetingStore.setState({ status: 'recording', duration: 720 })
  const passTime = () => useMeetingStore.setState(({ duration }) => ({ duration: duration + 40 }))
  const size = { width: 40, height: 20 }
  const dataUrl = Object.assign(document.createElement('canvas'), size).toDataURL()
  fakeDesktop.handle(meetingScreenshots.captureScreen, () => {
    passTime()
    return { dataUrl, ...size }
  })
  const insertAtCursor = vi.fn()
  const editor = { insertAtCursor } as Partial<NotesEditorHandle> as NotesEditorHandle
  const { result } = renderHook(() => useScreenshots(editor))
  const titles = () => insertAtCursor.mock.calls.map(([nodes]) => JSON.stringify(nodes).match(/screenshot-\d+s/)?.[0])
  result.current.actions.onScreenshot?.()
  await expect.poll(titles).toEqual(['screenshot-720s'])
  result.current.actions.onCrop?.()
  await expect.poll(() => result.current.modal).not.toBeNull()
  render(result.current.modal)
  passTime()
  await page.getByRole('button', { name: 'Add to notes' }).click()
  await expect.poll(titles).toEqual(['screenshot-720s', 'screenshot-760s'])
})

test('a dragged part of a screenshot goes into the notes, and without a drag Enter adds all of it', async () => {
  const size = { width: 4000, height: 1000 }
  const picture = { dataUrl: Object.assign(document.createElement('canvas'), size).toDataURL(), ...size }
  const onCapture = vi.fn()
  render(<ScreenCaptureModal picture={picture} onCapture={onCapture} onClose={() => {}} />)
  const button = page.getByRole('button', { name: 'Add to notes' })
  await expect.element(button).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  const frame = page.getByRole('region', { name: 'The part to keep' })
  const { clientWidth: width, clientHeight: height } = frame.element()
  await userEvent.dragAndDrop(frame, frame, {
    force: true,
    sourcePosition: { x: width * 0.75, y: height * 0.9 },
    targetPosition: { x: width * 0.25, y: height * 0.1 },
  })
  await button.click()
  const widths = onCapture.mock.calls.map(async ([src]) => {
    const added = Object.assign(new Image(), { src })
    await added.decode()
    return added.width / size.width
  })
  expect(await Promise.all(widths)).toEqual([1, expect.closeTo(0.5, 1)])
})

test.each(['unmount', 'timer'])('a hand-off tidies up once, at the %s', (end) => {
  fakeTime()
  const [go, finish] = [vi.fn(), vi.fn()]
  const { result, unmount } = renderHook(useHandOffOnLeave)
  result.current(go, finish)
  result.current(go, finish)
  expect(finish).not.toHaveBeenCalled()
  if (end === 'unmount') unmount()
  vi.advanceTimersByTime(5000)
  expect([go.mock.calls.length, finish.mock.calls.length]).toEqual([1, 1])
})
