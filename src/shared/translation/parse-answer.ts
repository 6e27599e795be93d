import { isRecord, parseJson } from '../json'

interface ParsedTranslations {
  translations: { index: number; speaker: string; translated_text: string }[]
}

const OPENING_FENCE_RE = /^(?:`{3,}|~{3,}) *[a-z]* *\n?/i
const CLOSING_FENCE_RE = /\n?(?:`{3,}|~{3,}) *$/

/** Finds the JSON also inside a code fence or between sentences. Returns null unless it has an entry. */
export function parseTranslationsResponse(raw: unknown): ParsedTranslations | null {
  if (typeof raw !== 'string') return null
  const answer = raw.trim()
  const candidates = [
    answer,
    answer.replace(OPENING_FENCE_RE, '').replace(CLOSING_FENCE_RE, ''),
    answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1),
    extractBalancedJsonObject(answer) ?? '',
  ]
  for (const candidate of candidates) {
    const parsed = shapeTranslations(parseJson(candidate))
    if (parsed?.translations.length) return parsed
  }
  return null
}

export function extractBalancedJsonObject(text: string): string | null {
  const start = text.indexOf('{')
  if (start < 0) return null
  let depth = 0
  let isInString = false
  for (let at = start; at < text.length; at++) {
    const character = text[at]
    if (character === '"') isInString = !isInString
    else if (isInString) at += character === '\\' ? 1 : 0
    else if (character === '{') depth++
    else if (character === '}' && --depth === 0) return text.slice(start, at + 1)
  }
  return null
}

function shapeTranslations(parsed: unknown): ParsedTranslations | null {
  if (!isRecord(parsed) || !Array.isArray(parsed.translations)) return null
  const translations = parsed.translations.filter(isRecord).flatMap(({ index, speaker, translated_text }) => {
    if (typeof index !== 'number' || typeof translated_text !== 'string') return []
    return { index, speaker: typeof speaker === 'string' ? speaker : '', translated_text }
  })
  return { translations }
}
