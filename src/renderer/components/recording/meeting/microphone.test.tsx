/*
 * Tests the microphone picker, the recording test and the macOS permission card in a browser page.
 * Devices are simulated by spying on the browser's media API, and answers from the desktop side
 * come from fakeDesktop handlers. The recording test gets a fake capture, so its outcome can be
 * set per case. State is mostly changed from outside, through a device event, a saved preference
 * or window focus, and the page is then polled until it follows.
 */
import { audio } from '@bridge/namespaces/audio'
import { recording } from '@bridge/namespaces/recording'
import { type MediaAccessStatus, system } from '@bridge/namespaces/system'
import { loadMeetingMicPref, saveMeetingMicPref } from '@renderer/lib/audio/devices/choice'
import type { MicTestResult } from '@renderer/lib/audio/graph/test-capture'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { constantStream } from '@test/pages/sound'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { MacPermissionsCard } from './MacPermissionsCard'
import { MeetingMicPicker } from './MeetingMicPicker'
import { MicRecordTest } from './MicRecordTest'

// Undoes the spies on the media devices and the clock; a clock left frozen would disturb the next
// test.
afterEach(() => void vi.restoreAllMocks())

/**
 * Exact matching keeps a short name such as "Stop" from also finding a longer label.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * Replaces the whole device list rather than adding to it, so a device missing from the new labels
 * counts as unplugged. The event makes components that are already rendered read the list again.
 */
function connect(labels: Record<string, string>): void {
  const devices = Object.entries(labels).map(([deviceId, label]) => ({ kind: 'audioinput', deviceId, label }))
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue(devices as MediaDeviceInfo[])
  navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
}

/**
 * Builds a capture that succeeds in every respect, and lets a case override single findings. The
 * capture is returned too, so that a test can check whether it was stopped or cancelled.
 */
function createCapture(findings: Partial<MicTestResult> = {}) {
  const result = { blob: new Blob(), systemAudio: true, echo: 'on' as const, micFellBack: false, micLabel: null }
  const capture = { level: () => 0.1, stop: vi.fn(async () => ({ ...result, ...findings })), cancel: vi.fn() }
  return { capture, startCapture: vi.fn(async () => capture) }
}

test('the picker remembers a microphone, says when it is unplugged, and lets it be forgotten', async () => {
  connect({ default: 'Default', shure: 'Microphone (Shure MV6) (14ed:1026)', other: '' })
  render(<MeetingMicPicker />)
  await page.getByRole('combobox').click()
  const names = () =>
    page
      .getByRole('option')
      .elements()
      .map((option) => option.textContent)
  // Covers three kinds of label: the default entry is renamed, the wrapper and the hardware id are
  // cut from the second, and the blank one gets a number.
  await expect.poll(names).toEqual(['System default', 'Shure MV6', 'Microphone 2'])
  await page.getByRole('option', { name: 'Shure MV6' }).click()
  expect(loadMeetingMicPref()).toMatchObject({ deviceId: 'shure' })

  // Only the unnamed device remains, so the remembered one is now missing but must still be named.
  connect({ other: '' })
  await expect.element(page.getByText('Shure MV6 is not connected')).toBeVisible()
  await page.getByRole('combobox').click()
  await page.getByRole('option', { name: 'System default' }).click()
  await expect.element(page.getByText('is not connected')).not.toBeInTheDocument()
  // Choosing the system default removes the preference instead of saving the default as a device.
  expect(loadMeetingMicPref()).toBeNull()
})

test('the test names the output whose sound a meeting records, also after a change', async () => {
  let output = 'Speakers (Realtek(R) Audio)'
  fakeDesktop.handle(audio.getDefaultDeviceNames, () => ({ input: null, output }))
  render(<MicRecordTest />)
  await expect.element(page.getByText('recorded from Realtek(R) Audio.')).toBeVisible()
  output = 'Headset'
  // Used here only for its device event; the new output name comes from the handler, which reads
  // the variable on each call.
  connect({})
  await expect.element(page.getByText('recorded from Headset.')).toBeVisible()
})

test('the level check follows the chosen microphone, and gives way to a test', async () => {
  connect({ broken: 'Webcam' })
  const stream = constantStream(0.1)
  // The first attempt to open a microphone is refused, and later ones get a steady signal.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia')
    .mockRejectedValueOnce(new DOMException('', 'NotAllowedError'))
    .mockResolvedValue(stream)
  saveMeetingMicPref({ deviceId: 'broken', label: 'Webcam' })
  render(
    <>
      <MeetingMicPicker showLevelMeter />
      <MicRecordTest startCapture={createCapture().startCapture} />
    </>,
  )
  await button('Check level').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('could not be opened')
  // Forgetting the broken microphone is enough to make the check try again, without another click.
  saveMeetingMicPref(null)
  await expect.element(page.getByRole('meter')).toHaveAttribute('aria-valuenow', '9')

  await button('Record a test').click()
  // The stream turns inactive once its tracks have ended, which shows that the level check let go
  // of the microphone.
  await expect.poll(() => stream.active).toBe(false)
})

// The cases are: nothing wrong, echo cancellation failed on a fallback microphone, and no computer
// sound. The anchored patterns check the whole status, so an extra sentence would fail the case.
test.each([
  [{}, /^Echo cancellation was on\. If you hear the voice twice[^.]+\.$/],
  [{ echo: 'failed', micFellBack: true }, /^Echo cancellation stopped.+used the system default\.$/],
  [{ systemAudio: false, echo: 'off' }, /^Computer audio could not be recorded[^.]+\.$/],
] as const)('a test that ends by itself with %j says so', async (findings, text) => {
  fakeDesktop.handle(audio.getDefaultDeviceNames, () => ({ input: null, output: 'Speakers (Jabra Link)' }))
  render(<MicRecordTest startCapture={createCapture(findings).startCapture} />)
  await expect.element(page.getByRole('checkbox', { name: 'Play a voice through Jabra Link' })).toBeChecked()
  await button('Record a test').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Recording.')
  // Moves the clock a minute ahead instead of waiting, so the countdown runs out without a click
  // on Stop.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000)
  await expect.element(page.getByRole('status')).toHaveTextContent(text)
  await expect.element(button('Play it back')).toBeVisible()
})

test('a test opens nothing while another window records, explains a failure, and is cancelled by leaving', async () => {
  const { capture, startCapture } = createCapture()
  const answerState = (kind: 'screen' | 'none') =>
    fakeDesktop.handle(recording.getState, () => ({ kind, isOwner: false, interrupted: null }))
  const { unmount } = render(<MicRecordTest startCapture={startCapture} />)

  // The answer is set after rendering, so the test passes only if the state is asked for at the
  // click.
  answerState('screen')
  await button('Record a test').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('A recording is running')
  expect(startCapture).not.toHaveBeenCalled()

  answerState('none')
  // Fails once only; the next click gets the working capture and shows that a failure doesn't
  // block another try.
  startCapture.mockRejectedValueOnce(new Error('no microphone'))
  await button('Record a test').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Could not record a test')

  await button('Record a test').click()
  await expect.element(button('Stop')).toBeVisible()
  unmount()
  await expect.poll(() => capture.cancel).toHaveBeenCalledOnce()
  // Leaving must discard the recording: stop would produce a result that nobody is there to see.
  expect(capture.stop).not.toHaveBeenCalled()
})

test('on macOS the card leads through both permissions', async () => {
  fakeDesktop.launchValues.platform = 'darwin'
  // The platform is shared by the tests, so it is put back even if this one fails.
  onTestFinished(() => {
    fakeDesktop.launchValues.platform = 'linux'
  })
  const statuses: Record<string, MediaAccessStatus> = { microphone: 'not-determined', screen: 'denied' }
  fakeDesktop.handle(system.checkMediaAccess, (kind) => statuses[kind] ?? 'unknown')
  // Changes the shared statuses as a granted request would, and answers true, since Object.assign
  // returns an object.
  fakeDesktop.handle(system.requestMediaAccess, () => Boolean(Object.assign(statuses, { microphone: 'granted' })))
  render(<MacPermissionsCard />)

  await button('Allow microphone').click()
  await expect.element(button('Allow microphone')).not.toBeInTheDocument()
  await button('Open System Settings').click()
  expect(fakeDesktop.callsOf(system.openPrivacySettings)).toEqual([['screen']])
  statuses.screen = 'granted'
  // The system settings are outside the app, so returning to the window is the cue to check the
  // permissions again.
  window.dispatchEvent(new Event('focus'))
  await expect.element(button('Restart Quorvel')).toBeVisible()
})
