import { type HistoryDirection, nav } from '@bridge/namespaces/nav'
import type { ShellWindow } from '@shell/api'
import { safeSend } from '../push'

const DIRECTIONS: Record<string, HistoryDirection> = {
  'browser-backward': 'back',
  'browser-forward': 'forward',
  left: 'back',
  right: 'forward',
}

/** The back and forward keys of a mouse, and swipes, step the page's own history. */
export function attachHistoryGestures(window: ShellWindow): void {
  const step = (gesture: string) => {
    const direction = DIRECTIONS[gesture]
    if (direction) safeSend(window, nav.onHistoryStep, direction)
  }
  window.on('app-command', step)
  window.on('swipe', step)
}
