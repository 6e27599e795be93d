/*
 * Defines the translation state of a session and builds its first value. The raw answer is checked
 * by `readCloudTranslationAnswer`, whose result, or null, goes into
 * `initialCloudTranslationState`.
 */
import { type TranslationAnswer, type TranslationUnavailableReason, UNAVAILABLE_REASONS } from '@shared/cloud/live'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { Translations } from './captions'

export type TranslationNotice = 'off' | 'not_available' | 'failed'

export interface CloudTranslationState {
  sessionId: string
  available: boolean
  reason: TranslationUnavailableReason | null
  on: boolean
  target: string | null
  /** A toggle is on its way. */
  pending: boolean
  /** Why the last toggle failed. */
  notice: TranslationNotice | null
  translations: Translations
  /** The spoken language. */
  language?: string
}

export function readCloudTranslationAnswer(raw: unknown): TranslationAnswer | null {
  if (!isRecord(raw)) return null
  if (raw.available === false) {
    // A reason that is not in the list becomes 'error', so the state holds known reasons only.
    return { available: false, reason: UNAVAILABLE_REASONS.find((reason) => reason === raw.reason) ?? 'error' }
  }
  if (raw.available !== true || !isNonEmptyText(raw.target)) return null
  return { available: true, target: raw.target, on: raw.on === true }
}

/** Null for a session that has no translation at all. */
export function initialCloudTranslationState(
  sessionId: string,
  answer: TranslationAnswer | null,
): CloudTranslationState | null {
  if (!answer) return null
  // The answer is spread last to override the defaults: with 'fr' and `on` true, only `reason`
  // stays null; an unavailable answer sets `reason` and leaves `target` null.
  return { sessionId, reason: null, on: false, target: null, pending: false, notice: null, translations: {}, ...answer }
}
