import type { RecordingKind } from '@bridge/namespaces/recording'

interface StartGuardInput {
  meetingActive: boolean
  meetingSessionId: string | null
  meetingTitle: string | null
  /** The capture that the main process knows of. */
  mainKind: RecordingKind
  /** The capture of this window. */
  localMode: RecordingKind
}

type StartDecision =
  | { action: 'reattach'; reason: 'meeting-already-active'; meetingSessionId: string | null; title: string | null }
  | { action: 'blocked'; reason: 'local-capture-active'; blockedBy: RecordingKind; scope: 'this-window' }
  | { action: 'blocked'; reason: 'cross-window-capture-active'; blockedBy: RecordingKind; scope: 'another-window' }
  | { action: 'start'; reason: 'no-capture-active' }

/** There is never more than one capture, over all windows. */
export function resolveMeetingStartGuard(input: StartGuardInput): StartDecision {
  const { meetingActive, meetingSessionId, meetingTitle: title, mainKind, localMode } = input
  if (meetingActive) return { action: 'reattach', reason: 'meeting-already-active', meetingSessionId, title }
  if (localMode !== 'none') {
    return { action: 'blocked', reason: 'local-capture-active', blockedBy: localMode, scope: 'this-window' }
  }
  if (mainKind === 'live' || mainKind === 'screen') {
    return { action: 'blocked', reason: 'cross-window-capture-active', blockedBy: mainKind, scope: 'another-window' }
  }
  return { action: 'start', reason: 'no-capture-active' }
}
