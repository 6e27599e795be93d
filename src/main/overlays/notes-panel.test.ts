/*
 * Drives the notes panel through the bridge of fake pages and checks when one may be opened and
 * when it may close. The panel and the recording state live in modules, so `setUp` clears both
 * after each test. A page that reports a recording puts a hold on closing, which its answer, the
 * loss of its document or the system's question can end.
 */
import { setRecordingState } from '@main/recording/state'
import type { FakePage } from '@shell/fake'
import { desktopOf } from '@test/fixtures/desktop-of'
import { installFakeShell } from '@test/fixtures/shell'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createNotesPanelWindow, getNotesPanelWindow, startNotesPanel } from './notes-panel'

function setUp() {
  const shell = installFakeShell()
  startNotesPanel()
  onTestFinished(() => {
    getNotesPanelWindow()?.destroy()
    setRecordingState({ kind: 'none' })
  })
  const { page } = shell.openWindow()
  return { shell, page, desktop: desktopOf(page) }
}

async function openRecordingPanel() {
  const panel = createNotesPanelWindow('Review')
  const page = panel.page as FakePage
  await desktopOf(page).meeting.setRecording(true)
  return { panel, page, meeting: desktopOf(page).meeting }
}

test('a panel is made only for a meeting that no living page holds, and never twice', async () => {
  const { shell, page, desktop } = setUp()
  expect(await desktop.notes.focusPanel()).toEqual({ focused: false })
  setRecordingState({ kind: 'screen' })
  expect(await desktop.notes.reopenPanel()).toEqual({ opened: false, reason: 'no-active-meeting' })
  setRecordingState({ kind: 'meeting' }, page)
  expect(await desktop.notes.reopenPanel()).toEqual({ opened: false, reason: 'owner-window-alive' })
  expect(getNotesPanelWindow()).toBeNull()

  setRecordingState({ kind: 'none' })
  // This time no page is named as owner, so nothing stands against a new panel.
  setRecordingState({ kind: 'meeting', title: 'Review' })
  expect(await desktop.notes.reopenPanel()).toEqual({ opened: true })
  getNotesPanelWindow()?.minimize()
  expect(await desktop.notes.reopenPanel()).toEqual({ opened: true })
  expect(getNotesPanelWindow()?.isMinimized()).toBe(false)
  expect(shell.windows.all()).toHaveLength(2)
})

test('a panel that records closes only when its own page confirms', async () => {
  const { desktop } = setUp()
  const { panel, meeting } = await openRecordingPanel()
  panel.close()
  expect(await meeting.panelCloseConfirmed(false)).toEqual({ closed: false })
  // Another page can neither lift the hold nor confirm the close, so the next close is held again.
  await desktop.meeting.setRecording(false)
  expect(await desktop.meeting.panelCloseConfirmed(true)).toEqual({ closed: false })
  panel.close()
  expect(panel.isDestroyed()).toBe(false)

  expect(await meeting.panelCloseConfirmed(true)).toEqual({ closed: true })
  expect(getNotesPanelWindow()).toBeNull()
})

test('a panel whose page has reloaded, or gives no answer, can still be closed', async () => {
  const { shell } = setUp()
  const reloaded = await openRecordingPanel()
  // Losing the document ends the hold, so this close goes through without a question.
  reloaded.page.emit('navigated', 'pages/index.html')
  reloaded.panel.close()
  expect(getNotesPanelWindow()).toBeNull()

  vi.spyOn(shell.dialogs, 'showMessageBox').mockResolvedValue(0)
  const { panel } = await openRecordingPanel()
  panel.close()
  // The first close asks the page, the second the system; 0 is the button that closes anyway. That
  // answer comes asynchronously, hence the poll.
  panel.close()
  await expect.poll(getNotesPanelWindow).toBeNull()
})
