/** The requests around a live recording, below `/streaming`. The socket is in `relay.ts`. */

import type { LiveLanguage } from '../text/live-languages'
import type { Milliseconds } from '../time/durations'

/** `POST /streaming/session` */
export interface StreamingSessionRequest {
  attendeeKeyterms?: string[]
  language?: string
  highAccuracyDiarization?: true
  projectIds?: string[]
  calendarEventId?: string
  calendarSeriesId?: string
  translation?: { target: string; on: false }
}

type LiveSpeechModel = 'standard' | 'high-accuracy'

export interface StreamingSessionReply {
  sessionId: string
  /** Serves every connection of this recording. It holds a secret: never log it. */
  relayUrl: string
  settings: { language: string; speechModel: LiveSpeechModel; keyterms: string[] }
  translation?: TranslationAnswer
}

/** The `error` of a refused session whose `message` says why. */
export const LANGUAGE_NOT_LIVE = 'LANGUAGE_NOT_LIVE'

export const UNAVAILABLE_REASONS = ['no_model', 'error'] as const
export type TranslationUnavailableReason = (typeof UNAVAILABLE_REASONS)[number]

export type TranslationAnswer =
  { available: true; target: string; on: boolean } | { available: false; reason: TranslationUnavailableReason }

/** `POST /streaming/session/:id/translation` */
export type TranslationToggleRequest = { on: true; target?: string } | { on: false }

export interface TranslationToggleReply {
  success: true
  on: boolean
  target: string
  /** The setting counts only for a new stream. */
  reconnect?: true
}

export const TRANSLATION_OFF = 'TRANSLATION_OFF'
export const TRANSLATION_NOT_AVAILABLE = 'TRANSLATION_NOT_AVAILABLE'

/** `POST /streaming/session/:id/heartbeat` */
export interface HeartbeatReply {
  success: boolean
  /** No sound reaches the relay. */
  streamStale?: boolean
}

/** `POST /streaming/session/:id/state-heartbeat` */
export interface StateHeartbeat {
  status: 'connecting' | 'recording' | 'paused'
  lockState: 'locked' | 'unlocked'
}

/** `POST /streaming/session/:id/pause-event` */
export interface PauseEvent {
  state: 'paused' | 'resumed' | 'terminated'
  pauseDurationMs: Milliseconds
  preTerminateTurnCount: number
  /** In ms since the epoch. */
  at: number
}

/** `POST /streaming/session/:id/pcm-beacon` */
export interface PcmBeacon {
  pcmFrameCount: number
  lastPcmAtMs: Milliseconds
  audioRmsAvg: number
  elapsedMs: Milliseconds
  pcmStallMsAtBeacon: Milliseconds
  audioContextState: string | null
  trackReadyState: string | null
  trackMuted: boolean | null
}

/** `GET /streaming/languages` */
export interface LiveLanguagesReply {
  version: number
  languages: readonly LiveLanguage[]
}

/** `GET /streaming/readiness` */
export interface LiveReadinessReply {
  /** False while the service has no speech recognizer. */
  isReady: boolean
}

/** `GET /streaming/live-extras`: languages that are live for this account only. */
export interface LiveExtrasReply {
  languages: string[]
}
