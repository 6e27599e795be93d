import { reload } from '@bridge/namespaces/reload'
import { appWindow } from '@bridge/namespaces/window'
import { runInBackground } from '@main/background'
import { isQuitting } from '@main/lifecycle'
import { openExternalSafely } from '@main/programs/open-external'
import { isRecording } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import { MINUTE } from '@shared/time/durations'
import type { KeyChord, ShellPage, ShellWindow } from '@shell/api'

const QUIET_RELOADS_PER_MINUTE = 3

/** What holds for every window that is made from now on, whoever makes it. */
export function setUpNewWindows(): void {
  getShell().windows.on('created', (window) => {
    window.page.on('open-link', openExternalSafely)
    if (window.page.hasBridge) setUpApplicationWindow(window)
  })
}

function setUpApplicationWindow(window: ShellWindow): void {
  const { page } = window
  attachReloadGuard(page)
  attachPageRecovery(page)
  window.on('maximize', () => safeSend(window, appWindow.onMaximizedChange, true))
  window.on('unmaximize', () => safeSend(window, appWindow.onMaximizedChange, false))
}

const RELOAD_CHORDS: KeyChord[] = [
  { key: 'r', control: true },
  { key: 'r', meta: true },
  { key: 'F5' },
  { key: 'F5', control: true },
].flatMap((chord) => [chord, { ...chord, shift: true }])

/** A reload ends a recording, so no key may cause one then. Otherwise the keys work in development only. */
function attachReloadGuard(page: ShellPage): void {
  page.interceptKeys(RELOAD_CHORDS, () => {
    if (isRecording()) safeSend(getMainWindow(), reload.onBlockedWhileRecording)
    else if (!getShell().app.isPackaged) page.reload()
  })
}

/** Brings back a page that crashed, and asks what to do about one that hangs or keeps crashing. */
function attachPageRecovery(page: ShellPage): void {
  let crashTimes: number[] = []
  let isAsking = false

  function ask(question: (page: ShellPage) => Promise<void>): void {
    if (isAsking || isQuitting()) return
    isAsking = true
    runInBackground('[Main] the question about a broken page', () =>
      question(page).finally(() => {
        isAsking = false
      }),
    )
  }

  page.on('crashed', () => {
    const now = Date.now()
    crashTimes = [...crashTimes.filter((time) => now - time < MINUTE), now]
    if (crashTimes.length <= QUIET_RELOADS_PER_MINUTE) page.reload()
    else ask(askAboutCrashes)
  })
  page.on('unresponsive', () => ask(askAboutHang))
}

/** Never reloaded unasked: the page may recover, and with it what the person has not saved. */
async function askAboutHang(page: ShellPage): Promise<void> {
  const answer = await getShell().dialogs.showMessageBox({
    type: 'warning',
    title: mainText('pageStuckTitle'),
    message: mainText('pageStuckMessage'),
    detail: mainText(isRecording() ? 'pageStuckRecordingDetail' : 'pageStuckDetail'),
    buttons: [mainText('pageReload'), mainText('pageStuckWait')],
    defaultId: 1,
    cancelId: 1,
    parent: page.window,
  })
  if (answer === 0) page.reload()
}

async function askAboutCrashes(page: ShellPage): Promise<void> {
  const { dialogs, app } = getShell()
  const answer = await dialogs.showMessageBox({
    type: 'error',
    title: mainText('pageBrokenTitle'),
    message: mainText('pageBrokenMessage'),
    detail: mainText('pageBrokenDetail'),
    buttons: [mainText('menuQuit'), mainText('pageReload')],
    defaultId: 1,
    cancelId: 1,
    parent: page.window,
  })
  if (answer === 0) app.quit()
  else page.reload()
}
