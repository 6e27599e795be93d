/** The meeting whose save this window started last, for as long as that save runs. */
let claimedSessionId: string | null = null

export function getMeetingSavePipelineSessionId(): string | null {
  return claimedSessionId
}

export function setMeetingSavePipelineSessionId(sessionId: string | null): void {
  claimedSessionId = sessionId
}

/** Leaves the claim of a later meeting alone. */
export function releaseSaveClaim(sessionId: string): void {
  if (claimedSessionId === sessionId) claimedSessionId = null
}
