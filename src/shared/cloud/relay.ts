/** The socket of a live recording: 16 kHz mono 16-bit PCM goes up in binary frames, everything else is JSON text. */

import { type Milliseconds, SECOND, type Seconds } from '../time/durations'

export const PCM_BYTES_PER_MS = 32
export const RELAY_RESUME_PROTOCOL = '1'

/** How long the relay keeps a stream whose socket was lost. */
export const DEFAULT_RELAY_PARK_MS: Milliseconds = 45 * SECOND

export const CloseCode = {
  normal: 1000,
  goingAway: 1001,
  protocolError: 1002,
  unsupportedData: 1003,
  /** The socket broke without a close frame. */
  connectionLost: 1006,
  policyViolation: 1008,
  serverError: 1011,
  serviceRestart: 1012,
  tryAgainLater: 1013,
  sessionEnded: 3005,
} as const

export type PageFrame =
  { type: 'ForceEndpoint' } | { type: 'Terminate' } | { type: 'UpdateConfiguration'; keyterms_prompt: string[] }

/** Times count from the start of the stream. */
export interface TurnWord {
  start: Milliseconds
  end: Milliseconds
  text: string
  confidence?: number
  word_is_final: boolean
  speaker?: string
}

/** Sent again and again while it grows, then as final, and perhaps once more formatted. */
export interface TurnFrame {
  type: 'Turn'
  /** From 0 on each stream. */
  turn_order: number
  end_of_turn: boolean
  turn_is_formatted: boolean
  end_of_turn_confidence?: number
  transcript: string
  speaker_label?: string
  words: TurnWord[]
}

export interface SpeakerRevisionFrame {
  type: 'SpeakerRevision'
  revisions: { turn_order: number; speaker_label: string; words?: TurnWord[] }[]
}

export interface TranslationFrame {
  type: 'Translation'
  final_text: string
  /** Absent: the current turn. */
  turn_order?: number
}

/** These are numbered from 1 on each stream, and replayed after a rejoin. */
export type StreamFrame =
  | { type: 'Begin'; id: string }
  | TurnFrame
  | SpeakerRevisionFrame
  | TranslationFrame
  | { type: 'Termination'; audio_duration_seconds: Seconds; session_duration_seconds: Seconds }

export interface ResumedFrame {
  event: 'resumed'
  replayFromSeq: number
  lastSeq?: number
  replayCount?: number
  /** How much of the stream's sound the relay has. The page sends the rest again. */
  forwardedBytes: number
  parkMs?: Milliseconds
  framesUnrecoverable?: number
}

/** The relay's own frames. They have no number. */
export type ControlFrame =
  | { event: 'resumable'; resumeToken: string; parkMs: Milliseconds }
  | ResumedFrame
  | { event: 'resume_rejected'; reason: string; code: string }
  /** The words of the stream's sound up to this byte have all been sent. Later ones may still change. */
  | { event: 'progress'; transcribedBytes: number }
