/** The recordings that this page started. Their files are in use, not lost. */
const startedHere = new Set<string>()
const givenUpHere = new Set<string>()

export function registerCurrentSession(sessionId: string): void {
  if (sessionId) startedHere.add(sessionId)
}

/** From here on the recovery screens offer the session's files. */
export function unregisterCurrentSession(sessionId: string): void {
  if (startedHere.delete(sessionId)) givenUpHere.add(sessionId)
}

/** This page recorded the session and is done with it, so no save is on its way however fresh its files are. */
export function wasGivenUpHere(sessionId: string): boolean {
  return givenUpHere.has(sessionId)
}

export function isCurrentSession(sessionId: string): boolean {
  return startedHere.has(sessionId)
}
