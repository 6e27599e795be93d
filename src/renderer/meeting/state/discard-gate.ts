/** A meeting is deleted for good only when the person confirmed it and let the time for Undo run out. */

const confirmedDiscards = new Set<string>()

export function markDiscardUserConfirmed(meetingSessionId: string): void {
  confirmedDiscards.add(meetingSessionId)
}

function isDiscardUserConfirmed(meetingSessionId: string): boolean {
  return confirmedDiscards.has(meetingSessionId)
}

export function clearUserConfirmedDiscard(meetingSessionId: string): void {
  confirmedDiscards.delete(meetingSessionId)
}

export function resolveHardDeleteDiscard(trigger: 'undo-timer' | 'unmount', meetingSessionId: string | null) {
  if (trigger !== 'undo-timer') return { allowed: false, reason: 'trigger_is_not_user_initiated' } as const
  if (!meetingSessionId) return { allowed: false, reason: 'no_session' } as const
  if (!isDiscardUserConfirmed(meetingSessionId))
    return { allowed: false, reason: 'discard_not_user_confirmed' } as const
  return { allowed: true, reason: 'user_confirmed_undo_window_elapsed' } as const
}

/** The sound is filed under the streaming session, the rest under the meeting. */
export function discardArtifactIds(meetingSessionId: string | null, streamingSessionId: string | null): string[] {
  return [...new Set([meetingSessionId, streamingSessionId])].filter((id): id is string => Boolean(id))
}
