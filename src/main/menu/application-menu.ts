/*
 * Builds the application menu and keeps it in step with the language and the main window's
 * history. The page reports whether it can go back or forward; that state is stored here and
 * applied to the two menu items. A click travels the other way, as a history step pushed to the
 * page.
 */
import { type HistoryDirection, nav } from '@bridge/namespaces/nav'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { getMainStrings, onMainStringsChanged } from '@main/strings'
import { runTrayUpdateCheck } from '@main/updates'
import { getMainWindow, resetMainWindowSize, showMainWindowAt } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import { isRecord } from '@shared/json'
import {
  APP_MENU_BACK_ID,
  APP_MENU_FORWARD_ID,
  type AppMenuOptions,
  appMenuLabelsFrom,
  buildAppMenuTemplate,
  buildMinimalMenuTemplate,
} from './template'

const ABOUT_ROUTE = '/settings?section=about'

type HistoryState = AppMenuOptions['history']

/** Sets the menu for this platform and build, and keeps its words and its Back and Forward current. */
export function installApplicationMenu(): void {
  const { app, menu } = getShell()
  const isMac = app.platform === 'darwin'
  let history: HistoryState = { canGoBack: false, canGoForward: false }

  serve(nav, {
    reportHistoryState(caller, reported) {
      const state = parseHistoryState(reported)
      // Only the macOS menu has these two items, and only the main window's history counts; a
      // report from another window is dropped.
      if (!isMac || !state || caller !== getMainWindow()?.page) return
      // Stored as well as applied, because a rebuild for a new language starts from this value.
      history = state
      menu.setEnabled(APP_MENU_BACK_ID, state.canGoBack)
      menu.setEnabled(APP_MENU_FORWARD_ID, state.canGoForward)
    },
  })

  if (isMac) {
    applyMacAppMenu(history)
    // The callback reads the variable when the language changes, so a canGoBack reported as true
    // in the meantime survives the rebuild.
    onMainStringsChanged(() => applyMacAppMenu(history))
  } else if (app.isPackaged) {
    menu.set(buildMinimalMenuTemplate())
  }
}

function applyMacAppMenu(history: HistoryState): void {
  const { app, menu } = getShell()
  // The window is looked up at the click, so a menu built earlier still reaches the current main
  // window.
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

function parseHistoryState(value: unknown): HistoryState | null {
  if (!isRecord(value)) return null
  const { canGoBack, canGoForward } = value
  // Both fields must be booleans: { canGoBack: 'no', canGoForward: true } gives null, and the
  // report is ignored as a whole.
  return typeof canGoBack === 'boolean' && typeof canGoForward === 'boolean' ? { canGoBack, canGoForward } : null
}
