/** The meetings that the person discarded in this window. The save does nothing for them. */
const discarded = new Set<string>()

export function markSessionDiscarded(meetingSessionId: string): void {
  discarded.add(meetingSessionId)
}

export function clearDiscardSignal(meetingSessionId: string): void {
  discarded.delete(meetingSessionId)
}

export function isSessionDiscarded(meetingSessionId: string): boolean {
  return discarded.has(meetingSessionId)
}
