/** What a recording in this page tells the main process, and what it does for it. */

import type { RecordingStateChange } from '@bridge/namespaces/recording'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { Unsubscribe } from '@shared/events'

/** A failure is only logged: the page's own state holds for this window. */
export function pushRecordingStateToMain(change: RecordingStateChange): void {
  desktop.recording.setState(change).catch(logFailure('[Recording] could not tell the main process:'))
}

export interface CaptureAnnouncement {
  setPaused(paused: boolean): void
  end(): void
}

/**
 * Makes a capture known to the quit question, the sign-out guard and other windows. A meeting announces itself before
 * its capture starts, and its announcement is left alone.
 */
export function announceCapture(sessionId: string): CaptureAnnouncement {
  let isOurs = false
  let isPaused = false
  let hasEnded = false
  desktop.recording.getState().then(({ kind }) => {
    isOurs = kind === 'none' && !hasEnded
    if (isOurs) pushRecordingStateToMain({ kind: 'live', sessionId, startedAt: Date.now(), paused: isPaused })
  }, logFailure('[Recording] could not read the recording state:'))

  return {
    setPaused(paused) {
      isPaused = paused
      if (isOurs) pushRecordingStateToMain({ paused })
    },
    end() {
      if (isOurs) pushRecordingStateToMain({ kind: 'none', endedSessionId: sessionId })
      isOurs = false
      hasEnded = true
    },
  }
}

const quitTasks = new Set<() => Promise<unknown>>()
let stopListening: Unsubscribe | undefined

/** When the person quits in mid-recording, the main process waits a few seconds for the tasks of this page. */
export function finishBeforeQuit(task: () => Promise<unknown>): Unsubscribe {
  quitTasks.add(task)
  stopListening ??= desktop.recording.onTerminateForQuit(async () => {
    await Promise.allSettled([...quitTasks].map((finish) => finish()))
    desktop.recording.ackTerminate()
  })
  return () => {
    quitTasks.delete(task)
    if (quitTasks.size > 0) return
    stopListening?.()
    stopListening = undefined
  }
}
