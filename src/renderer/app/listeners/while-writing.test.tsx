import { calendar } from '@bridge/namespaces/calendar'
import { type MeetingRow, meeting } from '@bridge/namespaces/meeting'
import { nav } from '@bridge/namespaces/nav'
import { recording } from '@bridge/namespaces/recording'
import { hotkeyToggleRecording } from '@bridge/namespaces/tray'
import { ActivityHosts } from '@renderer/components/activity/ActivityHosts'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { useLeaveQuestion } from '@renderer/components/ui/use-leave-question'
import { rememberCalendarRecord } from '@renderer/lib/calendar/auto-record'
import { recordingManager } from '@renderer/lib/live/cloud/recording-manager'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { rememberWhatLeavesSeen } from '@renderer/lib/local-mode/start-engine'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { screenRecording } from '@renderer/lib/screen/session/screen-recording'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { setDesktopSetting } from '@renderer/lib/settings'
import { useMeetingSession } from '@renderer/meeting/session/session-store'
import { pickLiveLanguage } from '@renderer/meeting/start/live-language'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useMeetingStartStore } from '@renderer/meeting/state/start-store'
import { useRecordEntry } from '@renderer/pages/record/use-record-entry'
import { HOUR } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalRecorder } from '@test/pages/fake-local-recorder'
import { render, renderHook } from '@test/pages/render'
import { useState } from 'react'
import { useLocation } from 'react-router'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { useMainProcessCommands } from './use-main-process-commands'

let address = ''

function PageWithDialog() {
  useMainProcessCommands()
  const { pathname, search } = useLocation()
  address = pathname + search
  const [isOpen, setOpen] = useState(true)
  const [text, setText] = useState('')
  const { leave, question } = useLeaveQuestion(text !== '', () => setOpen(false))
  return (
    <Dialog open={isOpen} onOpenChange={leave}>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>New prompt</DialogTitle>
        <textarea value={text} onChange={(event) => setText(event.target.value)} />
        {question}
      </DialogContent>
    </Dialog>
  )
}

const box = page.getByRole('textbox')

async function writeInDialog() {
  await fakeLocalRecorder()
  await pushCurrentUserToMain('mara')
  fakeDesktop.handle(meeting.start, (options) => ({ id: 'm1', title: options?.title }) as MeetingRow)
  vi.spyOn(offlineRecordingManager, 'start').mockResolvedValue()
  onTestFinished(() => {
    vi.restoreAllMocks()
    useMeetingStore.getState().reset()
    useScreenRecordingStore.setState({ globalRecordingMode: 'none' })
  })
  render(
    <>
      <PageWithDialog />
      <ActivityHosts />
    </>,
    { route: '/ask/prompts' },
  )
  await box.fill('List the risks')
}

test('whoever is writing in a dialog is asked before the tray leads to another page', async () => {
  await writeInDialog()
  fakeDesktop.push(nav.onNavigateTo, '/settings')
  await page.getByRole('button', { name: 'Go on writing' }).click()
  await expect.element(box).toHaveValue('List the risks')
  expect(address).toBe('/ask/prompts')

  fakeDesktop.push(nav.onNavigateTo, '/settings')
  await page.getByRole('button', { name: 'Close without saving' }).click()
  await expect.poll(() => address).toBe('/settings')
  await expect.element(box).not.toBeInTheDocument()
})

test('the shortcut starts and stops a meeting beside the dialog', async () => {
  await writeInDialog()
  rememberWhatLeavesSeen()
  fakeDesktop.push(hotkeyToggleRecording)
  await expect.poll(() => useMeetingStore.getState().status).toBe('recording')
  await expect.poll(() => vi.mocked(offlineRecordingManager.start).mock.calls).toHaveLength(1)
  await expect.element(box).toHaveFocus()

  fakeDesktop.handle(recording.getState, () => ({ kind: 'meeting' as const, isOwner: true, interrupted: null }))
  fakeDesktop.push(hotkeyToggleRecording)
  await expect.poll(() => useMeetingSession.getState().stoppedAt).not.toBeNull()
  // The Record page will show how it is saved, not another start.
  expect(useMeetingStartStore.getState().isNextMeetingWanted).toBe(false)
  await expect.element(box).toHaveValue('List the risks')
  expect(address).toBe('/ask/prompts')
})

test('it speaks the language of the settings, not one that was picked for another meeting', async () => {
  await writeInDialog()
  rememberWhatLeavesSeen()
  const recordPage = renderHook(useRecordEntry, { route: '/record' })
  pickLiveLanguage('fr')
  recordPage.unmount()
  await setDesktopSetting('default_language', 'es')
  fakeDesktop.push(hotkeyToggleRecording)
  const { calls } = vi.mocked(offlineRecordingManager.start).mock
  await expect.poll(() => calls).toHaveLength(1)
  expect(calls[0]?.[0]).toMatchObject({ language: 'es' })
})

test.each([
  { kind: 'live' as const, recorder: recordingManager },
  { kind: 'screen' as const, recorder: screenRecording },
])('it stops a $kind recording beside the dialog, too', async ({ kind, recorder }) => {
  await writeInDialog()
  const stop = vi.spyOn(recorder as { stop(): Promise<unknown> }, 'stop').mockResolvedValue(null)
  fakeDesktop.handle(recording.getState, () => ({ kind, isOwner: true, interrupted: null }))
  fakeDesktop.push(hotkeyToggleRecording)
  await expect.poll(() => stop.mock.calls).toHaveLength(1)
  await expect.element(box).toHaveValue('List the risks')
  expect(address).toBe('/ask/prompts')
})

test('a meeting of the calendar starts beside it as well, and one that cannot start here is asked about', async () => {
  await writeInDialog()
  // What leaves this computer has not been shown yet.
  fakeDesktop.push(hotkeyToggleRecording)
  await page.getByRole('button', { name: 'Go on writing' }).click()
  expect(fakeDesktop.callsOf(meeting.start)).toEqual([])

  const startTime = Date.now()
  rememberCalendarRecord({
    event: { id: 'e', title: 'Weekly', startTime, endTime: startTime + HOUR, attendees: [], seriesId: null },
    auto: true,
  })
  fakeDesktop.push(calendar.onReminder, { eventId: 'e', title: 'Weekly', startTime })
  await page.getByRole('button', { name: 'Record', exact: true }).click()
  await expect.poll(() => fakeDesktop.callsOf(meeting.start)).toMatchObject([[{ title: 'Weekly' }]])
  await expect.element(box).toHaveValue('List the risks')
  expect(address).toBe('/ask/prompts')
})
