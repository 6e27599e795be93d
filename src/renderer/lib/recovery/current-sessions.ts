/** The recordings that this page started. Their files are in use, not lost. */
const startedHere = new Set<string>()

export function registerCurrentSession(sessionId: string): void {
  if (sessionId) startedHere.add(sessionId)
}

/** From here on the recovery screens offer the session's files. */
export function unregisterCurrentSession(sessionId: string): void {
  startedHere.delete(sessionId)
}

export function isCurrentSession(sessionId: string): boolean {
  return startedHere.has(sessionId)
}
