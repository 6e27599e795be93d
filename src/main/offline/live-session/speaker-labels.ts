import type { WhisperStreamingTurnEvent } from '@shared/recordings/live-events'

/** What a live session asks of the service that tells voices apart while they speak. */
export interface LiveSpeakerLabels {
  /** The session counts from this call on. Null for a language that is not known. */
  start(sessionId: string, language: string | null): Promise<boolean>
  isActive(sessionId: string): boolean
  pushPcm(sessionId: string, pcm: Uint8Array): void
  /** Calls `send` for each turn, in order. A committed turn may wait a moment for its speaker. */
  annotate(turn: WhisperStreamingTurnEvent, send: (turn: WhisperStreamingTurnEvent) => void): void
  /** Sends the turns that wait, and returns the names by label. The user's own is in `withOwn` alone. */
  stop(sessionId: string): Promise<{ names: Record<string, string>; withOwn: Record<string, string> }>
  dropHeard(sessionId: string): void
  cancel(sessionId?: string): void
}
