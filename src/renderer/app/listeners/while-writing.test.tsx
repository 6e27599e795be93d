/*
 * Tests that a meeting can start while a dialog with a text box is open and has the focus. A small
 * application switches between that dialog and the record page by address, while the main-process
 * commands stay mounted above both. A shortcut or a calendar reminder then starts the meeting, and
 * the tests look at the start calls, the notes and the text left in the dialog.
 */
import { calendar } from '@bridge/namespaces/calendar'
import { type MeetingRow, meeting } from '@bridge/namespaces/meeting'
import { nav } from '@bridge/namespaces/nav'
import { hotkeyToggleRecording } from '@bridge/namespaces/tray'
import { ActivityHosts } from '@renderer/components/activity/ActivityHosts'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { rememberCalendarRecord } from '@renderer/lib/calendar/auto-record'
import { offlineRecordingManager } from '@renderer/lib/live/device/manager'
import { rememberWhatLeavesSeen } from '@renderer/lib/local-mode/start-engine'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { pushCurrentUserToMain } from '@renderer/lib/session/current-user'
import { useDraft } from '@renderer/lib/session/drafts'
import { setDesktopSetting } from '@renderer/lib/settings'
import { pickLiveLanguage } from '@renderer/meeting/start/live-language'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes } from '@renderer/meeting/state/notes'
import { useRecordEntry } from '@renderer/pages/record/use-record-entry'
import { HOUR } from '@shared/time/durations'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalRecorder } from '@test/pages/fake-local-recorder'
import { render, renderHook } from '@test/pages/render'
import { useLocation } from 'react-router'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useMainProcessCommands } from './use-main-process-commands'

/**
 * Written at each render of App, so that a test can poll the current address from outside React.
 */
let address = ''

/**
 * The commands hook sits above the switch, so it stays subscribed when the dialog gives way to the
 * record page.
 */
function App() {
  useMainProcessCommands()
  const { pathname, search } = useLocation()
  address = pathname + search
  return pathname === '/record' ? <RecordPage /> : <NewPrompt />
}

function RecordPage() {
  useRecordEntry()
  return null
}

/**
 * Leaving the address unmounts this dialog. Its text is held as a draft under a fixed key, not in
 * the component's own state, so it can be there again on return.
 */
function NewPrompt() {
  const { draft, change } = useDraft('prompt new', { text: '' })
  return (
    <Dialog open>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>New prompt</DialogTitle>
        <textarea value={draft.text} onChange={({ target }) => change({ text: target.value })} />
      </DialogContent>
    </Dialog>
  )
}

const box = page.getByRole('textbox')

/**
 * Brings the application to the point where a meeting could start: a fake recorder, a signed-in
 * user, the notice marked as seen and faked start calls. Then it opens the dialog and fills it,
 * which leaves the focus in the text box.
 */
async function writeInDialog() {
  await fakeLocalRecorder()
  await pushCurrentUserToMain('mara')
  rememberWhatLeavesSeen()
  fakeDesktop.handle(meeting.start, (options) => ({ id: 'm1', title: options?.title }) as MeetingRow)
  vi.spyOn(offlineRecordingManager, 'start').mockResolvedValue()
  // The stores live outside React and would otherwise carry this meeting into the next test.
  onTestFinished(() => {
    vi.restoreAllMocks()
    useMeetingStore.getState().reset()
    useScreenRecordingStore.setState({ globalRecordingMode: 'none' })
  })
  render(
    <>
      <App />
      <ActivityHosts />
    </>,
    { route: '/ask/prompts' },
  )
  await box.fill('List the risks')
}

test('a meeting starts though somebody is writing in a dialog: what they type next is in its notes, and the text is there afterwards', async () => {
  // Picks French on a record page that is then closed, so that the choice belongs to a different
  // meeting from the one started below.
  const recordPage = renderHook(useRecordEntry, { route: '/record' })
  pickLiveLanguage('fr')
  recordPage.unmount()
  await writeInDialog()
  await setDesktopSetting('default_language', 'es')
  fakeDesktop.push(hotkeyToggleRecording)
  // Typed right after the shortcut, without waiting for the page. These keys have to reach the
  // meeting's notes although the dialog's box had the focus.
  await userEvent.keyboard('Call Robin')
  const { calls } = vi.mocked(offlineRecordingManager.start).mock
  await expect.poll(() => calls).toHaveLength(1)
  expect(calls[0]?.[0], 'not the language that was picked for another meeting').toMatchObject({ language: 'es' })
  // The shortcut leads to an address with a query; the bare path shows that the record page has
  // taken the query away.
  await expect.poll(() => address).toBe('/record')
  await userEvent.keyboard(' today')
  // The text typed before and after the page appeared is joined in order, with nothing lost
  // between.
  expect(getMeetingNotes()).toBe('Call Robin today')

  // Going back mounts the dialog anew, and its text is the old one: none of the meeting's keys
  // went into it.
  fakeDesktop.push(nav.onNavigateTo, '/ask/prompts')
  await expect.element(box).toHaveValue('List the risks')
})

test('so does a meeting of the calendar', async () => {
  await writeInDialog()
  const startTime = Date.now()
  rememberCalendarRecord({
    event: { id: 'e', title: 'Weekly', startTime, endTime: startTime + HOUR, attendees: [], seriesId: null },
    auto: true,
  })
  // Carries the same event id as the remembered record, whose title is then expected in the start
  // call.
  fakeDesktop.push(calendar.onReminder, { eventId: 'e', title: 'Weekly', startTime })
  await page.getByRole('button', { name: 'Record', exact: true }).click()
  await expect.poll(() => fakeDesktop.callsOf(meeting.start)).toMatchObject([[{ title: 'Weekly' }]])
})
