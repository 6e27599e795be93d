import type { LiveTranscriptionEvents, WhisperStreamingTurnEvent } from '@shared/recordings/live-events'
import { SECOND } from '@shared/time/durations'

/** How long Stop and cancel wait for work that was under way or waiting when they were called. */
export const DECODE_DRAIN_TIMEOUT_MS = 10 * SECOND

/** An engine that is further behind skips ahead, so that memory stays bounded. The final pass fills the gap. */
export const MAX_BACKLOG_SEC = 600

export type Turn = Omit<WhisperStreamingTurnEvent, 'sessionId'>

/** One way of turning a session's sound into turns. */
export interface LivePath {
  /** The language that was asked for, or the one that the path has settled on. */
  readonly language: string | undefined
  /** Returns at once. */
  push(frame: Int16Array): void
  /** Emits the last turns. Never rejects. */
  finish(): Promise<void>
  /** Drops what is waiting. Never rejects. */
  cancel(): Promise<void>
  unload(): Promise<void>
}

/** What a path gets from its session. */
export interface PathContext {
  sessionId: string
  /** A code that whisper knows, or undefined to detect it. */
  language: string | undefined
  /** For the WAV files that the engine reads. */
  folder: string
  onTurn(turn: Turn): void
  /** The session goes on. */
  onDecodeError(error: unknown): void
  onPace(pace: Omit<LiveTranscriptionEvents['pace'][0], 'sessionId'>): void
}
