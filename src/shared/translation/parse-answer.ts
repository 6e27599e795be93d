/*
 * Turns a model's raw answer into typed translations, or null when no usable entry is left.
 */
import { isRecord } from '../json'
import { readJsonAnswer } from '../live-ai/json-answer'

interface ParsedTranslations {
  translations: { index: number; speaker: string; translated_text: string }[]
}

/** Null unless the answer has an entry. */
export function parseTranslationsResponse(raw: unknown): ParsedTranslations | null {
  return readJsonAnswer(raw, (value) => {
    const parsed = shapeTranslations(value)
    return parsed?.translations.length ? parsed : null
  })
}

function shapeTranslations(parsed: unknown): ParsedTranslations | null {
  if (!isRecord(parsed) || !Array.isArray(parsed.translations)) return null
  // A malformed entry is dropped by itself, so the rest of the batch survives. Whether an index
  // belongs to the batch is not checked here: `translateOnce` skips one that has no segment.
  const translations = parsed.translations.filter(isRecord).flatMap(({ index, speaker, translated_text }) => {
    if (typeof index !== 'number' || typeof translated_text !== 'string') return []
    return { index, speaker: typeof speaker === 'string' ? speaker : '', translated_text }
  })
  return { translations }
}
