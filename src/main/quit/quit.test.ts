/*
 * Checks the way from a request to quit to the actual quit, with a fake shell and fake timers. Two
 * windows are open, and the one that is not the main window records, so the tests can tell which
 * page is asked to stop. A quit then goes through a question, a request to that page and its
 * acknowledgement, while a termination signal skips the question.
 */
import { getBreadcrumbs } from '@main/diagnostics/breadcrumbs'
import { setQuitting } from '@main/lifecycle'
import { startRecordingArea } from '@main/recording/serve'
import { holdUnsavedSound, releaseUnsavedSound } from '@main/recording/unsaved-sound'
import { setMainWindow } from '@main/window/main-window'
import type { FakeShell, FakeWindow } from '@shell/fake'
import { installFakeShell } from '@test/fixtures/shell'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { guardQuit, relaunch } from '.'

const TERMINATE = 'recording:terminate-for-quit'
/**
 * The positions of the buttons in the message box.
 */
const [QUIT_ANYWAY, CANCEL] = [0, 1]

let shell: FakeShell
let main: FakeWindow
let recorder: FakeWindow

beforeEach(async () => {
  vi.useFakeTimers()
  shell = installFakeShell()
  main = shell.openWindow()
  recorder = shell.openWindow()
  setMainWindow(main)
  startRecordingArea()
  guardQuit()
  await recorder.page.call('recording:set-state', { kind: 'meeting' })
})

// The quitting flag outlives a test, and left set it would let the next quit pass without its
// question.
afterEach(() => {
  vi.useRealTimers()
  setQuitting(false)
})

const terminate = () => shell.app.emit('terminate-requested', { preventDefault() {} })

/**
 * Advancing by 0 ms lets the promises that wait for the answer run on.
 */
async function answer(button: number): Promise<void> {
  shell.dialogs.answerMessageBox(button)
  await vi.advanceTimersByTimeAsync(0)
}

async function acknowledgeFrom(window: FakeWindow): Promise<void> {
  await window.page.call('recording:terminate-ack')
  await vi.advanceTimersByTimeAsync(0)
}

test('the quit waits for the page that records, and for no other', async () => {
  shell.app.quit()
  // The question is still open, so this second quit is held back without asking again.
  shell.app.quit()
  await answer(QUIT_ANYWAY)
  expect(shell.dialogs.messageBoxes).toHaveLength(1)
  expect([main.page.pushed(TERMINATE), recorder.page.pushed(TERMINATE)]).toEqual([[], [['user-quit-anyway']]])

  // Held back too, since the recording is being ended by now.
  shell.app.quit()
  await acknowledgeFrom(main)
  expect(shell.app.hasQuit).toBe(false)
  await acknowledgeFrom(recorder)
  expect(shell.app.hasQuit).toBe(true)
})

test('a page that never answers holds up the quit only for a while', async () => {
  terminate()
  // Runs the timer that limits the wait for the acknowledgement.
  await vi.runOnlyPendingTimersAsync()
  expect([shell.app.hasQuit, shell.dialogs.messageBoxes]).toEqual([true, []])
  expect(getBreadcrumbs().at(-1)).toMatchObject({
    message: 'quit_terminate_ack_timeout',
    data: { detail: 'ack_timeout' },
  })
})

test('a termination signal gets past a question that is still on screen', async () => {
  shell.app.quit()
  terminate()
  // The signal has already set the quitting flag, so this late Cancel is ignored and the wait for
  // the recorder goes on.
  await answer(CANCEL)
  expect(shell.app.hasQuit).toBe(false)
  await acknowledgeFrom(recorder)
  expect(shell.app.hasQuit).toBe(true)
})

test('Cancel stops nothing, and a cancelled relaunch does not turn the next quit into one', async () => {
  await shell.shortcuts.register('Alt+R', () => {})
  relaunch()
  await answer(CANCEL)
  // Shortcuts are released only by a quit that goes through, so the cancelled one leaves them
  // registered.
  expect([shell.app.hasQuit, shell.shortcuts.registered.size]).toEqual([false, 1])

  await recorder.page.call('recording:set-state', { kind: 'none' })
  shell.app.quit()
  // Cancel has cleared the stored command, so this quit starts nothing afterwards.
  expect([shell.app.hasQuit, shell.shortcuts.registered.size, shell.app.relaunchCommand]).toEqual([true, 0, null])
})

test('sound that only a page still has is asked about until it is saved', async () => {
  // With the recording over, only the unsaved sound is left to cause the question.
  await recorder.page.call('recording:set-state', { kind: 'none' })
  holdUnsavedSound('s', recorder.page)
  shell.app.quit()
  expect(shell.dialogs.messageBoxes).toMatchObject([{ title: 'A recording is not saved' }])
  await answer(CANCEL)
  expect(shell.app.hasQuit).toBe(false)

  releaseUnsavedSound('s')
  shell.app.quit()
  expect(shell.app.hasQuit).toBe(true)
})

test('a relaunch keeps the switches of this launch, but not its link, and shows the window', async () => {
  // `--show` and the link are filtered out and `--show` is added at the end, so it appears once
  // however often the program relaunches.
  shell.app.argv = ['--show', '--headless', 'quorvel://record']
  relaunch()
  await answer(QUIT_ANYWAY)
  await acknowledgeFrom(recorder)
  expect(shell.app.relaunchCommand).toEqual([...shell.app.command, '--headless', '--show'])
})

test('a termination signal ends the recording and quits without a question', async () => {
  const willQuit = vi.fn()
  shell.app.on('will-quit', willQuit)
  terminate()
  await vi.advanceTimersByTimeAsync(0)
  expect(recorder.page.pushed(TERMINATE)).toHaveLength(1)
  // The quit has to wait for the acknowledgement even though no question was asked.
  expect(willQuit).not.toHaveBeenCalled()
  await acknowledgeFrom(recorder)
  expect(willQuit).toHaveBeenCalledOnce()
  expect(shell.dialogs.messageBoxes).toEqual([])
})
