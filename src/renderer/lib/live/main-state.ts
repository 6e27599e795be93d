/** What a recording in this page tells the main process, and what it does for it. */

import type { RecordingStateChange } from '@bridge/namespaces/recording'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { Unsubscribe } from '@shared/events'

/** A failure is only logged: the page's own state holds for this window. */
export function pushRecordingStateToMain(change: RecordingStateChange): void {
  desktop.recording.setState(change).catch(logFailure('[Recording] could not tell the main process:'))
}

export interface CaptureAnnouncement {
  /** The capture is known to belong to no meeting. */
  isAlone(): boolean
  /** There is sound from now on, which can be seconds after the person pressed Start. */
  begin(): void
  setPaused(paused: boolean): void
  end(): void
}

/**
 * Makes a capture known to the quit question, the sign-out guard and other windows. A meeting announces its own start
 * and end; the capture only adds its id, its beginning and its pauses.
 */
export function announceCapture(sessionId: string): CaptureAnnouncement {
  let role: 'alone' | 'in-meeting' | null = null
  let paused = false
  let hasEnded = false
  const announced = desktop.recording.getState().then(({ kind, isOwner }) => {
    if (hasEnded) return
    if (kind === 'none') {
      role = 'alone'
      pushRecordingStateToMain({ kind: 'live', sessionId, startedAt: Date.now(), paused })
    } else if (kind === 'meeting' && isOwner) {
      role = 'in-meeting'
      pushRecordingStateToMain({ sessionId })
    }
  }, logFailure('[Recording] could not read the recording state:'))

  return {
    isAlone: () => role === 'alone',
    begin() {
      const startedAt = Date.now()
      void announced.then(() => role && pushRecordingStateToMain({ startedAt }))
    },
    setPaused(isPaused) {
      paused = isPaused
      if (role) pushRecordingStateToMain({ paused })
    },
    end() {
      if (role === 'alone') pushRecordingStateToMain({ kind: 'none', endedSessionId: sessionId })
      role = null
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
