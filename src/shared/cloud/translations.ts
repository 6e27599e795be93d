import { type Seconds, toMilliseconds } from '../time/durations'
import type { TranscriptDetail } from './transcripts'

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

/** Without what a trim leaves out. */
export type ShownText = Pick<TranscriptDetail, 'segments' | 'trim'>

/**
 * Whether a translation was made from this text. Another transcription divides what was said into other lines, while
 * trims and corrections leave most of them as they were.
 */
export function isTranslationOf(
  { segments, trim }: ShownText,
  turns: readonly Pick<TranslatedTurn, 'start' | 'end'>[],
): boolean {
  // The cut may go through the first line and through the last.
  const lines = trim ? segments.slice(1, -1) : segments
  const times = new Set(turns.map(({ start, end }) => `${toMilliseconds(start)} ${toMilliseconds(end)}`))
  const spoken = lines.filter(({ text }) => text.trim())
  const translated = spoken.filter(({ start, end }) => times.has(`${Math.round(start)} ${Math.round(end)}`))
  return translated.length >= spoken.length / 2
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
