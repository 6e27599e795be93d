/** Small models wrap their JSON in prose, code fences and stray braces. */
import { isRecord, parseJson } from '../json'

/** Tries ever more forgiving readings, and returns the first that `shape` accepts. */
export function readJsonAnswer<Answer>(raw: unknown, shape: (value: unknown) => Answer | null): Answer | null {
  if (typeof raw !== 'string') return null
  const text = raw.trim()
  for (const extract of [(whole: string) => whole, withoutFence, betweenOuterBraces, extractBalancedJsonObject]) {
    const answer = shape(parseJson(extract(text)))
    if (answer) return answer
  }
  return null
}

/** The first stretch from a "{" to its own "}" that is JSON. */
export function extractBalancedJsonObject(text: string): string | null {
  for (let start = text.indexOf('{'); start >= 0; start = text.indexOf('{', start + 1)) {
    const candidate = text.slice(start, endOfObject(text, start))
    if (parseJson(candidate)) return candidate
  }
  return null
}

/** Trimmed. Null for a blank text and for anything else. */
export function textOf(value: unknown): string | null {
  return (typeof value === 'string' && value.trim()) || null
}

export function textsOf(list: unknown): string[] {
  return Array.isArray(list) ? list.flatMap((entry) => textOf(entry) ?? []) : []
}

export function recordsOf(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}

/** Between 0 and `max`. Null for anything but a finite number. */
export function numberOf(value: unknown, max = Number.POSITIVE_INFINITY): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? Math.min(Math.max(value, 0), max) : null
}

function withoutFence(text: string): string {
  return text.replace(/^(`{3,}|~{3,}) *[a-z]*/i, '').replace(/(`{3,}|~{3,})$/, '')
}

function betweenOuterBraces(text: string): string {
  return text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)
}

/** `start` itself when the object never closes. */
function endOfObject(text: string, start: number): number {
  let depth = 0
  let isInString = false
  for (let index = start; index < text.length; index++) {
    const character = text[index]
    if (character === '"') isInString = !isInString
    else if (isInString) index += character === '\\' ? 1 : 0
    else if (character === '{') depth++
    else if (character === '}' && --depth === 0) return index + 1
  }
  return start
}
