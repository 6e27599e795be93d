/** Readers of JSON columns and of the cloud's objects. What is missing or damaged reads as empty. */
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'

export function parseList(text: string | null | undefined): unknown[] {
  const value = parseJson(text)
  return Array.isArray(value) ? value : []
}

export function parseRecord(text: string | null | undefined): Record<string, unknown> | null {
  const value = parseJson(text)
  return isRecord(value) ? value : null
}

export function textsOf(list: unknown): string[] {
  return Array.isArray(list) ? list.filter((entry) => typeof entry === 'string') : []
}

export function firstText(...candidates: unknown[]): string | null {
  return candidates.find(isNonEmptyText) ?? null
}
