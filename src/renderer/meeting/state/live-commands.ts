/** Commands from outside the live page, such as the tray's Stop. They reach the page also when it is not on screen. */

import type { Unsubscribe } from '@shared/events'
import { type Milliseconds, SECOND } from '@shared/time/durations'

/** Long enough for the live page to load on a busy computer: who has pressed Stop believes that nothing is recorded. */
export const PENDING_COMMAND_MS = 30 * SECOND

export type LivePageCommand = 'stop' | 'mark' | 'ask'
export type LiveCommand = LivePageCommand | 'open'

interface LiveCommandFallback {
  openMeetingPage(): void
  addBookmark(): void
}

let pageHandler: ((command: LivePageCommand) => void) | null = null
let pending: { command: LivePageCommand; askedAt: Milliseconds } | null = null

export function runLiveCommand(command: LiveCommand, fallback: LiveCommandFallback, now = Date.now()): void {
  if (pageHandler) {
    if (command !== 'open') pageHandler(command)
  } else if (command === 'mark') {
    fallback.addBookmark()
  } else {
    if (command !== 'open') pending = { command, askedAt: now }
    fallback.openMeetingPage()
  }
}

/** For the live page, while it is on screen. A command that has waited too long is dropped, never run late. */
export function setLiveCommandHandler(handler: (command: LivePageCommand) => void, now = Date.now()): Unsubscribe {
  const waiting = pending
  pageHandler = handler
  pending = null
  if (waiting && now - waiting.askedAt <= PENDING_COMMAND_MS) handler(waiting.command)
  return () => {
    if (pageHandler === handler) pageHandler = null
  }
}

/** When the recording has ended: a Stop that no page has taken is not for the next one. */
export function dropPendingCommand(): void {
  pending = null
}
