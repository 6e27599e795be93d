/** The one main window, as the rest of the main process reaches it. `app/windows/open.ts` makes it. */
import type { Push } from '@bridge/operations'
import type { ShellWindow } from '@shell/api'
import { bringForward } from './overlays'
import { safeSend } from './push'
import { isListening, sendRoute } from './routes'
import { resetWindowToDefault, type WindowStateTracker } from './saved-state'

let current: { window: ShellWindow; tracker?: WindowStateTracker } | null = null
let hasMissedRequest = false

export function getMainWindow(): ShellWindow | null {
  return current && !current.window.isDestroyed() ? current.window : null
}

export function setMainWindow(window: ShellWindow, tracker?: WindowStateTracker): void {
  current = { window, tracker }
}

export function isMainWindowInView(): boolean {
  const window = getMainWindow()
  return window?.isVisible() === true && !window.isMinimized()
}

/** Brings the window forward. A route that its page cannot take yet waits until it can. */
export function showMainWindowAt(route?: string): void {
  const window = getMainWindow()
  if (window) bringForward(window)
  else hasMissedRequest = true
  if (route) sendRoute(window, route)
}

/**
 * The page decides whether that starts or stops a recording. The window comes first, so that none starts out of sight.
 * While its page still loads, it opens on the start screen, and the person starts the recording there.
 */
export function toggleRecording(request: Push<[]>): void {
  const window = getMainWindow()
  const mayAsk = isListening(window)
  showMainWindowAt(mayAsk ? undefined : '/record?tab=meeting')
  if (mayAsk) safeSend(window, request)
}

/** Whether the window was asked for while there was none. Returns true once. */
export function takeMissedRequest(): boolean {
  const wasAskedFor = hasMissedRequest
  hasMissedRequest = false
  return wasAskedFor
}

export function resetMainWindowSize(): boolean {
  const window = getMainWindow()
  if (!window) return false
  resetWindowToDefault(window, current?.tracker)
  if (!window.isVisible()) window.show()
  return true
}
