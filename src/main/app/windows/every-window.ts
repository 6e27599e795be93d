import { appWindow } from '@bridge/namespaces/window'
import { openExternalSafely } from '@main/programs/open-external'
import { resetStaleIndicator } from '@main/recording/is-recording'
import { getShell } from '@main/shell'
import { watchDocument } from '@main/window/document-loss'
import { safeSend } from '@main/window/push'
import type { ShellWindow } from '@shell/api'
import { attachPageRecovery } from './page-recovery'
import { attachReloadGuard } from './reload-guard'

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
  page.on('navigated', () => watchDocument(page, resetStaleIndicator))
  window.on('maximize', () => safeSend(window, appWindow.onMaximizedChange, true))
  window.on('unmaximize', () => safeSend(window, appWindow.onMaximizedChange, false))
}
