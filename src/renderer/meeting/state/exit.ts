/** The decisions at the end of a meeting. */

export type ExitChoice = 'enhance' | 'save' | 'discard'

type ExitAction =
  | { action: 'ignore'; reason: 'stop_already_in_flight' }
  | { action: 'stop-enhance' | 'stop-save' | 'confirm-discard'; reason: 'accepted' }

const ACTIONS = { enhance: 'stop-enhance', save: 'stop-save', discard: 'confirm-discard' } as const

export function resolveExitAction(isStopInFlight: boolean, choice: ExitChoice): ExitAction {
  if (isStopInFlight) return { action: 'ignore', reason: 'stop_already_in_flight' }
  return { action: ACTIONS[choice], reason: 'accepted' }
}

type KeyPress = Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey' | 'key' | 'code'>

/** Letters go by their place on the keyboard: on a Mac, Option+S types "ß". */
export function meetingExitChoice({ ctrlKey, metaKey, shiftKey, altKey, key, code }: KeyPress): ExitChoice | null {
  if (!ctrlKey && !metaKey) return null
  if (altKey && code === 'KeyS') return 'save'
  if (shiftKey && code === 'KeyD') return 'discard'
  return shiftKey && key === 'Enter' ? 'enhance' : null
}

interface StreamingSessionSources {
  isOfflineMode: boolean
  storedId?: string | null
  recordingStateId?: string | null
  managerId?: string | null
}

/** The manager forgets its id when it stops, so the copies come first. */
export function resolveStreamingSessionId(sources: StreamingSessionSources): string | null {
  return sources.isOfflineMode ? null : sources.storedId || sources.recordingStateId || sources.managerId || null
}
