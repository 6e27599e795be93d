import type { Seconds } from '../time/durations'

export type TranslationStatus = 'queued' | 'running' | 'ready' | 'failed'

export interface TurnTranslationSummary {
  id: string
  /** A code. */
  language: string
  status: TranslationStatus
  doneTurns: number
  totalTurns: number
  /** ISO text. */
  updatedAt: string
  /** With `include=text`: what is translated so far. */
  text?: string
}

export interface TranslatedTurn {
  start: Seconds
  end: Seconds
  speaker: string | null
  /** Null until it is translated. */
  text: string | null
}

/** `GET /transcripts/:id/turn-translations?include=text` */
export interface TurnTranslations {
  translations: TurnTranslationSummary[]
  /** How many a recording may have. */
  limit: number
  canCreate: boolean
}

/** `GET /transcripts/:id/turn-translations/:language`. Without `turns` it is one text. */
export interface TurnTranslationReply {
  translation: TurnTranslationSummary & { turns: TranslatedTurn[] | null }
}

/** `POST /transcripts/:id/turn-translations`. `retry` goes on where a failed one has stopped. */
export interface StartTranslationRequest {
  language: string
  mode: 'new' | 'retry'
}

export interface StartedTranslation {
  /** False when there is one already. */
  started: boolean
  translation: TurnTranslationSummary
}

/** `PUT /transcripts/:id/turn-translations/:language/local` takes a translation that a computer made, as text or as turns. */
export interface LocalTranslationUpload {
  text?: string
  model?: string
  turns?: (TranslatedTurn & { i: number; source: string })[]
}

export interface SavedTranslation {
  success: true
  created: boolean
  translation: TurnTranslationSummary
}

export const MAX_TRANSLATIONS = 5
/** The code of the refusal of one more. Its body has the `limit`. */
export const TRANSLATION_LIMIT = 'TRANSLATION_LIMIT'
