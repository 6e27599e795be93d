import type { SessionFacts } from './save/store-live-recording'

const MAX_SESSIONS = 8

/** What the save needs to know of the latest sessions. A preview is never saved, so the oldest ones are forgotten. */
export class SessionMemory {
  readonly #sessionMeta = new Map<string, SessionFacts>()

  remember(sessionId: string, facts: SessionFacts): void {
    this.#sessionMeta.set(sessionId, { ...this.#sessionMeta.get(sessionId), ...facts })
    for (const oldest of [...this.#sessionMeta.keys()].slice(0, -MAX_SESSIONS)) this.forget(oldest)
  }

  recall(sessionId: string): SessionFacts | undefined {
    return this.#sessionMeta.get(sessionId)
  }

  forget(sessionId: string): void {
    this.#sessionMeta.delete(sessionId)
  }
}
