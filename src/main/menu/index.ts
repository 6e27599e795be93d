/*
 * Installs the application menu and the global recording shortcut, which meet in one place: where
 * the system refuses the shortcut, the menu of Windows and Linux gets a Record item with the same
 * keys. On macOS the menu is rebuilt on a language change, from the history state that the main
 * window last reported. Menu clicks reach the page as pushed history steps or as routes to open.
 */
import { type HistoryDirection, type HistoryState, nav } from '@bridge/namespaces/nav'
import { hotkeyToggleRecording } from '@bridge/namespaces/tray'
import * as schemas from '@bridge/schemas/nav'
import { runInBackground } from '@main/background'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { getMainStrings, onMainStringsChanged } from '@main/strings'
import { runTrayUpdateCheck } from '@main/updates'
import { getMainWindow, resetMainWindowSize, showMainWindowAt, toggleRecording } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import { createLogger } from '@node/log'
import { RECORDING_HOTKEY } from '@shared/recordings/hotkey'
import {
  APP_MENU_BACK_ID,
  APP_MENU_FORWARD_ID,
  appMenuLabelsFrom,
  buildAppMenuTemplate,
  buildMinimalMenuTemplate,
} from './template'

export const ABOUT_ROUTE = '/settings?section=about'

const log = createLogger('Main')

/**
 * The menu has to be installed first. A refused shortcut replaces the minimal menu with one that
 * has Record, and a later install would take that item away again.
 */
export function startMenu(): void {
  installApplicationMenu()
  registerRecordingShortcut()
}

/** Sets the menu for this platform and build, and keeps its words and its Back and Forward current. */
export function installApplicationMenu(): void {
  const { app, menu } = getShell()
  const isMac = app.platform === 'darwin'
  let history: HistoryState = { canGoBack: false, canGoForward: false }

  serve(nav, {
    reportHistoryState: {
      args: [schemas.historyState],
      run: (caller, state) => {
        // A report from another window must not change the items, since a step is sent to the main
        // window alone.
        if (!isMac || caller !== getMainWindow()?.page) return
        // Kept for the next rebuild, while the two calls below change the menu that is already
        // showing.
        history = state
        menu.setEnabled(APP_MENU_BACK_ID, state.canGoBack)
        menu.setEnabled(APP_MENU_FORWARD_ID, state.canGoForward)
      },
    },
  })

  if (isMac) {
    applyMacAppMenu(history)
    // Reads history at the time of the change, not the value it had when the listener was added.
    onMainStringsChanged(() => applyMacAppMenu(history))
  } else {
    setMinimalMenu()
  }
}

/**
 * Sets the whole menu anew. Without record there is no Record item, as in the first call at
 * installation.
 */
function setMinimalMenu(record?: () => void): void {
  const { app, menu } = getShell()
  menu.set(buildMinimalMenuTemplate({ developer: !app.isPackaged, quit: () => app.quit(), record }))
}

function applyMacAppMenu(history: HistoryState): void {
  const { app, menu } = getShell()
  // Makes one click handler per direction and finds the main window only when it is clicked.
  const step = (direction: HistoryDirection) => () => safeSend(getMainWindow(), nav.onHistoryStep, direction)
  menu.set(
    buildAppMenuTemplate({
      labels: appMenuLabelsFrom(getMainStrings()),
      history,
      developer: !app.isPackaged,
      showUpdates: !app.isMacAppStore,
      actions: {
        about: () => showMainWindowAt(ABOUT_ROUTE),
        settings: () => showMainWindowAt('/settings'),
        checkUpdates: runTrayUpdateCheck,
        quit: () => app.quit(),
        back: step('back'),
        forward: step('forward'),
        resetWindowSize: resetMainWindowSize,
      },
    }),
  )
}

export function registerRecordingShortcut(): void {
  runInBackground('[Main] registering the global shortcut', async () => {
    // The shortcut and the menu item share this function, so both toggle a recording in the same
    // way.
    const toggle = () => toggleRecording(hotkeyToggleRecording)
    const { app, shortcuts } = getShell()
    // The answer comes later than startMenu returns, so the menu may stand for a moment without
    // its Record item.
    if (await shortcuts.register(RECORDING_HOTKEY, toggle)) return
    log.warn(`Global shortcut ${RECORDING_HOTKEY} could not be registered`)
    // As a menu accelerator the keys need one of our own windows in front. On macOS a refusal is
    // only logged.
    if (app.platform !== 'darwin') setMinimalMenu(toggle)
  })
}
