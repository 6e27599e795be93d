/** Keeps the main window's size and place from one run to the next. */

import { setSetting } from '@main/database/settings'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import type { Platform } from '@shared/launch-values'
import type { ShellWindow } from '@shell/api'
import { firstBoundsIn, type Placement, serializeWindowState, type WindowState } from './placement'

const log = createLogger('window-state')

export const MAIN_WINDOW_STATE_SETTING_KEY = 'main_window_state'

/**
 * Every change restarts this wait, so a drag that raises dozens of move events is written once,
 * 400 ms after the last of them.
 */
const SAVE_DEBOUNCE_MS = 400
const CHANGES = ['resize', 'move', 'maximize', 'unmaximize', 'enter-full-screen', 'leave-full-screen'] as const

export interface WindowStateTracker {
  flush(): void
  cancel(): void
}

/**
 * Waits for the window to be shown before changing its state. Full screen is applied on macOS
 * only, in step with `snapshotWindowState`, which records it as false elsewhere.
 */
export function restoreDisplayStateOnFirstShow(window: ShellWindow, placement: Placement, platform: Platform): void {
  window.once('show', () => {
    if (placement.isMaximized && !window.isMaximized()) window.maximize()
    if (placement.isFullScreen && platform === 'darwin') window.setFullScreen(true)
  })
}

export function trackWindowState(window: ShellWindow, platform: Platform): WindowStateTracker {
  let timer: NodeJS.Timeout | undefined
  let isElementFullScreen = false

  const cancel = () => clearTimeout(timer)
  const flush = () => {
    cancel()
    // Null leaves the stored state as it was. That covers an element, such as a video, filling the
    // screen: the window's state then is not one to reopen with.
    const state = isElementFullScreen ? null : snapshotWindowState(window, platform)
    if (state) store(serializeWindowState(state))
  }

  for (const change of CHANGES) {
    window.on(change, () => {
      cancel()
      timer = setTimeout(flush, SAVE_DEBOUNCE_MS)
    })
  }
  window.on('enter-html-full-screen', () => {
    isElementFullScreen = true
    cancel()
  })
  window.on('leave-html-full-screen', () => {
    isElementFullScreen = false
  })
  // On `close` the window can still be read, so a change still waiting is written now. By `closed`
  // it is gone, and the timer can only be dropped.
  window.on('close', flush)
  window.on('closed', cancel)
  return { flush, cancel }
}

/** Back to the first size, centred on the display that the window is on, with nothing saved. */
export function resetWindowToDefault(window: ShellWindow, tracker?: WindowStateTracker): void {
  const bounds = firstBoundsIn(getShell().displays.matching(window.getBounds()).workArea)
  const place = () => {
    window.setBounds(bounds)
    // Drops a save that leaving full screen or the new bounds may have started; its timer would
    // otherwise write a state back over the cleared setting.
    tracker?.cancel()
    store('')
  }
  tracker?.cancel()
  if (window.isFullScreen()) {
    // The bounds are set only once full screen has ended, as `place` is meant for a normal window.
    window.once('leave-full-screen', place)
    window.setFullScreen(false)
  } else {
    place()
  }
}

function snapshotWindowState(window: ShellWindow, platform: Platform): WindowState | null {
  if (window.isDestroyed() || window.isMinimized() || !window.isVisible()) return null
  return {
    bounds: window.getNormalBounds(),
    isMaximized: window.isMaximized(),
    isFullScreen: platform === 'darwin' && window.isFullScreen(),
  }
}

function store(text: string): void {
  try {
    setSetting(MAIN_WINDOW_STATE_SETTING_KEY, text)
  } catch (error) {
    log.warn(`${text ? 'save' : 'clear'} failed:`, error)
  }
}
