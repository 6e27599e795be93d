/** The recordings that this page started. Their files are in use, not lost. */
const startedHere = new Set<string>()

export function markCurrentSession(sessionId: string): void {
  if (sessionId) startedHere.add(sessionId)
}

export function isCurrentSession(sessionId: string): boolean {
  return startedHere.has(sessionId)
}
