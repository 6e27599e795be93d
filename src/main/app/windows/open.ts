/** Makes the main window, lets it take over from the splash, and makes it again when it is lost. */

import { runInBackground } from '@main/background'
import { isQuitting } from '@main/lifecycle'
import { isRecording } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { attachHistoryGestures } from '@main/window/input/history-gestures'
import { attachZoomControls } from '@main/window/input/zoom'
import { getMainWindow, setMainWindow, takeMissedRequest } from '@main/window/main-window'
import { MAIN_WINDOW_MIN_SIZE } from '@main/window/placement'
import { readSettingOrNone } from '@main/window/read-setting'
import { mainWindowPlacement, returnToScreenOnShow } from '@main/window/restore-placement'
import { restoreDisplayStateOnFirstShow, trackWindowState } from '@main/window/saved-state'
import { closeSplash, isSplashOpen } from '@main/window/splash'
import { createLogger } from '@node/log'
import { SECOND } from '@shared/time/durations'
import type { ShellWindow } from '@shell/api'

const log = createLogger('Main')

const SPLASH_PAUSE_MS = 500
const LOAD_TIMEOUT_MS = 15 * SECOND

/** Calls `onFirstReady` once, when the first main window has loaded or is no longer waited for. */
export function openMainWindow(onFirstReady?: () => void): void {
  const shell = getShell()
  let reportReady = onFirstReady
  let isHidden = readSettingOrNone('start_minimized', 'whether to start minimised') === 'true'

  function open(): void {
    const window = createMainWindow()
    for (const event of ['show', 'hide'] as const) {
      window.on(event, () => {
        isHidden = event === 'hide'
      })
    }
    whenReadyToShow(window, () => {
      closeSplash()
      const isAskedFor = takeMissedRequest()
      if (isAskedFor || !isHidden || !shell.supports('tray')) window.show()
      reportReady?.()
      reportReady = undefined
    })
    // A crashed page cannot refuse to be closed. A window that never loaded is not tried again, or that would not end.
    window.once('ready-to-show', () => window.once('closed', () => setImmediate(openAgain)))
  }

  function openAgain(): void {
    if (!isQuitting() && !getMainWindow()) open()
  }

  open()
  shell.app.on('browser-restarted', openAgain)
  shell.app.on('second-instance', openAgain)
}

function createMainWindow(): ShellWindow {
  const { windows, app } = getShell()
  const placement = mainWindowPlacement()
  const window = windows.create({
    content: { file: 'pages/index.html' },
    bridge: true,
    bounds: placement.bounds,
    minSize: MAIN_WINDOW_MIN_SIZE,
    hidden: true,
    frameless: true,
  })
  setMainWindow(window, trackWindowState(window, app.platform))
  returnToScreenOnShow(window)
  restoreDisplayStateOnFirstShow(window, placement, app.platform)
  hideOnClose(window)
  attachZoomControls(window.page, app.platform)
  attachHistoryGestures(window)
  return window
}

/** A page that fails to load, or takes too long, ends the wait too: the splash has no buttons. */
function whenReadyToShow(window: ShellWindow, onReady: () => void): void {
  let timer = setTimeout(onReady, LOAD_TIMEOUT_MS)
  const finishIn = (delayMs: number) => {
    clearTimeout(timer)
    timer = setTimeout(onReady, delayMs)
    for (const stop of waits) stop()
  }
  const waits = [
    window.on('ready-to-show', () => finishIn(isSplashOpen() ? SPLASH_PAUSE_MS : 0)),
    window.page.on('load-failed', (reason) => {
      log.error('the main window could not load its page:', reason)
      finishIn(0)
    }),
  ]
  window.on('closed', () => {
    clearTimeout(timer)
    closeSplash()
  })
}

/** Closing only hides the main window: its page may be recording or saving. It really closes at quit. */
function hideOnClose(window: ShellWindow): void {
  let isAsking = false

  async function ask(): Promise<void> {
    isAsking = true
    try {
      if (await confirmClose(window)) hideOrMinimize(window)
    } finally {
      isAsking = false
    }
  }

  window.on('close', (event) => {
    if (isQuitting()) return
    event.preventDefault()
    if (!isRecording()) hideOrMinimize(window)
    else if (!isAsking) runInBackground('[Main] the question on closing', ask)
  })
}

/** Without a tray nothing would bring a hidden window back. */
function hideOrMinimize(window: ShellWindow): void {
  if (getShell().supports('tray')) window.hide()
  else window.minimize()
}

async function confirmClose(parent: ShellWindow): Promise<boolean> {
  const shell = getShell()
  const answer = await shell.dialogs.showMessageBox({
    type: 'warning',
    title: mainText('recordingInProgressTitle'),
    message: mainText('closeRecordingMessage'),
    detail: mainText('closeRecordingDetail'),
    buttons: [mainText(shell.supports('tray') ? 'minimizeToTray' : 'minimizeWindow'), mainText('dialogCancel')],
    defaultId: 0,
    cancelId: 1,
    parent,
  })
  return answer === 0
}
